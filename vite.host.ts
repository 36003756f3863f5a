import { defineConfig } from 'vite'

/** The two Node.js programs: the host, and the process that works for a page. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist-host',
    target: 'node20',
    minify: false,
    rollupOptions: { input: { main: 'host/main.ts', 'page-process': 'bridge/process/main.ts' } },
  },
  ssr: { noExternal: true, external: ['better-sqlite3'] },
})
