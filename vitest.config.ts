import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  plugins: [vue()],
  test: { include: ['**/*.test.ts'], exclude: ['node_modules', 'dist', 'dist-host'], testTimeout: 20_000 },
})
