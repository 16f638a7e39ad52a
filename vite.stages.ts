import { writeFileSync } from 'node:fs'
import { relative } from 'node:path'
import type { BuildOptions, Plugin, Rollup } from 'vite'

interface Stage {
  readonly name: string
  readonly root: string
  /** Begins with what the root loads later, in place of what it needs itself. */
  readonly isLater?: boolean
}

/**
 * The page comes in stages, one file each: what asks where to begin, what draws the welcome, and the
 * workspace with its home screen; then, while nobody waits, a task and the other screens. Left to itself
 * the bundler makes hundreds of small files of them, which weigh a tenth more, and each of which keeps four
 * processes busy on its way. What else is needed later is split as usual.
 */
const stages: readonly Stage[] = [
  { name: 'start', root: 'renderer/main.ts' },
  { name: 'welcome', root: 'renderer/brisel/app/draw-page.tsx' },
  { name: 'home', root: 'renderer/brisel/app/App.tsx' },
  { name: 'task', root: 'renderer/brisel/views/chat/TaskScreen.tsx' },
  { name: 'screens', root: 'renderer/brisel/app/screens.tsx', isLater: true },
]

/** Its index names the whole kit. Who imports a few names of it needs their modules alone. */
const KIT = 'renderer/ui/index.ts'

export function pageStages(): Plugin {
  let stageOf: ReadonlyMap<string, string> = new Map()
  const rolldownOptions: BuildOptions['rolldownOptions'] = {
    checks: { bundlerTimings: false },
    treeshake: {
      // The kit's modules do nothing by themselves. Its sheets come with the welcome.
      moduleSideEffects: [{ test: /renderer\/ui\/(?!sheets)[\w/]+\.tsx?$/, sideEffects: false }],
    },
    output: {
      codeSplitting: {
        // All that a stage needs is in it or in one before it.
        includeDependenciesRecursively: false,
        groups: [{ name: (id) => stageOf.get(id) ?? null, debugName: 'stages' }],
      },
    },
  }
  return {
    name: 'page-stages',
    apply: 'build',
    // What else is built with the page's settings is no page of the app.
    config: ({ build }) => (build?.rolldownOptions?.input ? {} : { build: { rolldownOptions } }),
    buildEnd() {
      stageOf = assignStages([...this.getModuleIds()], (id) => this.getModuleInfo(id))
    },
    // For the journey that holds the size of a start, beside what ships.
    writeBundle({ dir = '' }, bundle) {
      const chunks = Object.values(bundle).filter((part) => part.type === 'chunk')
      const parts = chunks.flatMap(({ fileName, modules }) =>
        Object.entries(modules)
          .filter(([id]) => stageOf.has(id))
          .map(([id, { renderedLength }]) => ({
            file: fileName,
            module: relative('.', id),
            length: renderedLength,
            importers: this.getModuleInfo(id)?.importers.map((one) => relative('.', one)) ?? [],
          })),
      )
      writeFileSync(`${dir}-start.json`, JSON.stringify(parts))
    },
  }
}

type Info = (id: string) => Rollup.ModuleInfo | null

function assignStages(ids: readonly string[], info: Info): ReadonlyMap<string, string> {
  const stageOf = new Map<string, string>()
  for (const { name, root, isLater } of stages) {
    const entry = ids.find((id) => id.endsWith(root)) ?? ''
    const found = isLater ? [...(info(entry)?.dynamicallyImportedIds ?? [])] : [entry]
    for (const id of found) {
      for (const imported of needsOf(id, info)) {
        if (stageOf.has(imported)) continue
        stageOf.set(imported, name)
        found.push(imported)
      }
    }
  }
  return stageOf
}

function needsOf(id: string, info: Info): readonly string[] {
  const { importedIds = [], code } = info(id) ?? {}
  if (id.endsWith(KIT)) return []
  const kit = importedIds.find((imported) => imported.endsWith(KIT))
  if (!kit) return importedIds
  const names = new Set(
    [...(code ?? '').matchAll(/import\s*\{([^}]*)\}\s*from\s*["'][./]*\/ui["']/g)].flatMap(
      ([, list = '']) => list.split(',').map((name) => name.trim().split(/\s/)[0]),
    ),
  )
  const used = (info(kit)?.importedIds ?? []).filter((part) =>
    info(part)?.exports?.some((name) => names.has(name)),
  )
  return [...importedIds, ...used]
}
