import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  plugins: [vue()],
  test: {
    include: ['**/*.test.ts'],
    exclude: ['node_modules', 'dist', 'dist-host'],
    testTimeout: 20_000,
    // A browser on a busy machine takes its time.
    expect: { poll: { timeout: 10_000 } },
    // What is printed is about failures only.
    silent: 'passed-only',
  },
})
