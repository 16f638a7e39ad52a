import { createHash } from 'node:crypto'
import { Script } from 'node:vm'
import { defineConfig, type Plugin } from 'vite'

/** What runs in frames of its own, each as one script. */
const scripts = {
  comments: 'renderer/frames/page/comments.ts',
  editor: 'renderer/frames/page/editor.ts',
  docx: 'renderer/frames/documents/docx/render.ts',
  pdf: 'renderer/frames/documents/pdf/render.ts',
  // The same with a large decoder, which few files need and all would wait for.
  pdf_jpeg2000: 'renderer/frames/documents/pdf/render.ts',
  preview: 'renderer/frames/page/preview.ts',
  storage: 'renderer/frames/page/storage-alone.ts',
  pptx: 'renderer/frames/documents/pptx/render.ts',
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
          // One sign beyond these doubles what the whole text takes up, and the time that it needs.
          .replaceAll(
            /[^\0-\x7f]/g,
            (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`,
          )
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

/** The PDF library as a frame needs it: what is not there need not be read before the first page. */
const PDF_CHANGES: readonly (readonly [RegExp, string])[] = [
  // It loads the decoder for JPEG 2000 from an address. A frame loads nothing.
  [/await import\(\s*(?:\/\*.*?\*\/\s*)*path\s*\)/, '{ default: decoder }'],
  // Forms of a kind that only one program fills in, and the merging of files.
  [/new XFAFactory\(data\)/, 'null'],
  [/XFAFactory\.getRichTextAsHtml\(.*?\)\)/g, 'null'],
  [/new PDFEditor\(\)/, 'null'],
  // Built with a large dictionary at once, for files that hardly exist yet.
  [
    /let BrotliDecode = makeBrotliDecode\(\)/,
    'let BrotliDecode = (bytes) => (BrotliDecode = makeBrotliDecode())(bytes)',
  ],
]

function fittedPdfLibrary(): Plugin {
  return {
    name: 'fitted-pdf-library',
    transform(code, id) {
      if (!id.endsWith('pdf.worker.mjs')) return null
      const fitted = PDF_CHANGES.reduce((text, [from, to]) => {
        const changed = text.replace(from, to)
        if (changed === text) this.error(`The PDF library has changed: no ${from} in it`)
        return changed
      }, code)
      const decoder =
        this.environment.name === 'pdf'
          ? 'const decoder = null'
          : "import decoder from '../wasm/openjpeg_nowasm_fallback.js'"
      return {
        code: `${decoder}\n${fitted}`,
        map: null,
      }
    },
  }
}

/** What runs in frames of its own: the page takes the scripts as texts. */
export default defineConfig({
  publicDir: false,
  plugins: [fittedPdfLibrary(), forInlineDocuments()],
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
          chunkSizeWarningLimit: 3000,
          target: 'chrome130',
          modulePreload: false,
          rolldownOptions: {
            input: { [name]: input },
            // What took how long is nothing for somebody's first start.
            checks: { bundlerTimings: false },
            // A script within a document has no address.
            transform: { define: { 'import.meta': '{}' } },
            output: { format: 'iife', entryFileNames: '[name].js', codeSplitting: false },
          },
        },
      },
    ]),
  ),
})
