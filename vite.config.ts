import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { AppConfig } from './contract/config'

/** Writes the application's name, version and slogan into the pages. */
const identity: Plugin = {
  name: 'identity',
  transformIndexHtml: {
    order: 'pre',
    handler: html => html.replace(/%(name|version|slogan)%/g, (_, key: keyof typeof AppConfig) => AppConfig[key]),
  },
}

/** The pages. They are opened from file://, so every address in them is relative. */
export default defineConfig({
  root: 'app',
  base: './',
  plugins: [identity, vue()],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: ['app/index.html', 'app/splash.html'],
      // A chunk of its own runs first; inside the entry's it would run after all that pages share.
      output: { codeSplitting: { groups: [{ name: 'bridge', test: /[\\/]bridge[\\/]/ }] } },
    },
  },
})
