import { readFileSync } from 'node:fs'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { BUILD_QUORL_API_URL } from './shared/build-channel.gen'
import { hostedServiceUrl } from './shared/hosted/hosted-services'
import { withDeploymentBrand } from './shared/web-page/deployment-brand'
import {
  galleryImageOrigins,
  orgBrandImageOrigins,
  withAppFrameSources,
  withDraftLinkFrameSources,
  withDrivePickerSources,
  withGalleryImageSources,
  withGallerySources,
  withOrgBrandImageSources,
  withOwnHostFrames,
  withSignInSources,
} from './shared/web-page/policy'
import { pageStages } from './vite.stages'

/** A build that is no release meets the hosted service's stand-in. */
const apiUrl = process.env.VITE_QUORL_API_URL || BUILD_QUORL_API_URL || 'http://api.localhost:26880'
process.env.VITE_QUORL_API_URL = apiUrl

/** What a hosted deployment's page has more than the desktop's: wider reach, and a brand. */
function hostedPage(): Plugin {
  const environment = process.env.BRISEL_WEB_ENVIRONMENT
  return {
    name: 'hosted-page',
    transformIndexHtml: {
      order: 'post',
      handler(page) {
        const pictures = withGalleryImageSources(page, galleryImageOrigins(environment))
        const gallery = withGallerySources(pictures, hostedServiceUrl('console', apiUrl))
        const images = withOrgBrandImageSources(gallery, orgBrandImageOrigins(environment))
        const reach = withSignInSources(images, hostedServiceUrl('auth', apiUrl))
        const framed = withDrivePickerSources(withDraftLinkFrameSources(withAppFrameSources(reach)))
        return withDeploymentBrand(withOwnHostFrames(framed))
      },
    },
    generateBundle() {
      for (const name of ['brand.js', 'brand.css']) {
        const source = readFileSync(`renderer/brand/${name}`)
        this.emitFile({ type: 'asset', fileName: `brand/${name}`, source })
      }
    },
  }
}

/** The same page for a hosted deployment, where it has addresses of its own and signs people in. */
export default defineConfig({
  mode: 'web',
  root: 'renderer',
  plugins: [react(), pageStages(), hostedPage()],
  build: {
    outDir: '../dist/web',
    emptyOutDir: true,
    // People open it in their own browser.
    target: ['chrome130', 'firefox128', 'safari18'],
    chunkSizeWarningLimit: 2000,
  },
})
