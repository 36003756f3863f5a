import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

const walks = 'test/**/*.test.ts'

export default defineConfig({
  plugins: [vue()],
  test: {
    // What the tests need is installed and built first, however they are started.
    globalSetup: 'test/setup.ts',
    // So long that only a test that hangs runs out of time, on a busy machine too.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    // A line a file, unless something fails.
    silent: 'passed-only',
    slowTestThreshold: Infinity,
    projects: [
      {
        extends: true,
        test: { name: 'code', include: ['**/*.test.ts'], exclude: ['node_modules', 'dist', 'dist-host', walks] },
      },
      {
        extends: true,
        // Each starts the application; more than two at once would only wait for each other.
        test: { name: 'walks', include: [walks], maxWorkers: 2, sequence: { groupOrder: 1 } },
      },
    ],
  },
})
