import { createHash } from 'node:crypto'
import { Script } from 'node:vm'
import { defineConfig, type Plugin } from 'vite'

/** What runs in frames of its own, each as one script. */
const scripts = {
  docx: 'renderer/frames/documents/docx/render.ts',
  pdf: 'renderer/frames/documents/pdf/render.ts',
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

/**
 * The PDF library loads its decoder for one kind of picture only when it meets one, from an address. A
 * frame loads nothing, so the decoder comes along.
 */
function withPictureDecoder(): Plugin {
  const load = /import\(\s*(?:\/\*.*?\*\/\s*)*path\s*\)/
  return {
    name: 'with-picture-decoder',
    transform(code, id) {
      if (!id.endsWith('pdf.worker.mjs')) return null
      if (!load.test(code)) this.error('The PDF library loads its decoder in another way')
      return {
        code: `import decoder from '../wasm/openjpeg_nowasm_fallback.js'\n${code.replace(load, '({ default: decoder })')}`,
        map: null,
      }
    },
  }
}

/** What runs in frames of its own: the page takes the scripts as texts. */
export default defineConfig({
  publicDir: false,
  plugins: [withPictureDecoder(), forInlineDocuments()],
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
            // A script within a document has no address.
            transform: { define: { 'import.meta': '{}' } },
            output: { format: 'iife', entryFileNames: '[name].js', codeSplitting: false },
          },
        },
      },
    ]),
  ),
})
