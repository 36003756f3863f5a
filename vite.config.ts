import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'

/** The pages. They are opened from file://, so every address in them is relative. */
export default defineConfig({
  root: 'app',
  base: './',
  plugins: [vue()],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: 2000,
    rollupOptions: { input: ['app/index.html', 'app/splash.html'] },
  },
})
