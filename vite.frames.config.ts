import { createHash } from 'node:crypto'
import { Script } from 'node:vm'
import { defineConfig, type Plugin } from 'vite'

/** What runs in frames of its own, each as one script. */
const scripts = {
  xlsx: 'renderer/frames/documents/xlsx/render.ts',
}

/**
 * A frame's document carries its script as it stands and allows this very text, by its digest. So the
 * text must survive being written into a page, and the digest is made from what was built.
 */
function forInlineDocuments(): Plugin {
  return {
    name: 'for-inline-documents',
    generateBundle(_options, bundle) {
      for (const [fileName, chunk] of Object.entries(bundle)) {
        if (chunk.type !== 'chunk') continue
        chunk.code = chunk.code
          .replaceAll('\r', String.raw`\r`)
          .replaceAll(
            /<(\/?)(s)(?=cript)/gi,
            (_found, slash: string, letter: string) =>
              String.raw`<${slash}\x${letter === 's' ? 73 : 53}`,
          )
        // In a text the escapes mean the same. Anywhere else they are a fault that shows here.
        new Script(chunk.code)
        if (chunk.code.includes('\0')) this.error(`${fileName} holds a NUL`)
        this.emitFile({
          type: 'asset',
          fileName: fileName.replace(/js$/, 'sha256'),
          source: createHash('sha256').update(chunk.code).digest('base64'),
        })
      }
    },
  }
}

/** What runs in frames of its own: the page takes the scripts as texts. */
export default defineConfig({
  publicDir: false,
  plugins: [forInlineDocuments()],
  builder: {
    async buildApp(builder) {
      for (const environment of Object.values(builder.environments)) {
        if (environment.name in scripts) await builder.build(environment)
      }
    },
  },
  environments: Object.fromEntries(
    Object.entries(scripts).map(([name, input]) => [
      name,
      {
        consumer: 'client',
        define: { 'process.env.NODE_ENV': '"production"' },
        build: {
          outDir: 'dist/frames',
          emptyOutDir: false,
          target: 'chrome130',
          modulePreload: false,
          rolldownOptions: {
            input: { [name]: input },
            output: { format: 'iife', entryFileNames: '[name].js', codeSplitting: false },
          },
        },
      },
    ]),
  ),
})
