import { existsSync } from 'node:fs'
import { dirname, relative } from 'node:path/posix'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'
import { AppConfig } from './contract/config.ts'

/** Writes the application's name, version and slogan into the pages. */
const identity: Plugin = {
  name: 'identity',
  transformIndexHtml: {
    order: 'pre',
    handler: html => html.replace(/%(name|version|slogan)%/g, (_, key: keyof typeof AppConfig) => AppConfig[key]),
  },
}

/** Gives every page the bridge as a script of its own, so that it stands before any of the page's modules runs. */
const bridge: Plugin = {
  name: 'bridge',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle }) {
      if (!html.includes('<script type="module"')) return
      const script = Object.values(bundle!).find(chunk => chunk.type === 'chunk' && chunk.name === 'bridge')!.fileName
      const src = `./${relative(dirname(path), `/${script}`)}`
      return [{ tag: 'script', attrs: { type: 'module', crossorigin: true, src }, injectTo: 'head-prepend' }]
    },
  },
}

/** Brings the styles of just those controls of the kit that are used, in a layer below all styles of our own. */
const kitStyles: Plugin = {
  name: 'kit-styles',
  transform(code, id) {
    if (id.includes('/theme-chalk/')) return `@layer ground, kit; @layer kit {${code.replace(/@charset[^;]*;/, '')}}`
    const [, names = ''] = /import \{([^}]*)\} from ['"]element-plus['"]/.exec(code) ?? []
    const styles = [...names.matchAll(/\bEl([A-Z]\w+)/g)]
      .map(([, name]) => `element-plus/es/components/${name.replace(/\B[A-Z]/g, '-$&').toLowerCase()}/style/css`)
      .filter(style => existsSync(`node_modules/${style}.mjs`))
    return styles.map(style => `import '${style}'\n`).join('') + code
  },
}

/** The router would ask the browser for its store, 15 ms of the start, for places that nobody scrolls back to. */
const quickRouter: Plugin = {
  name: 'quick-router',
  transform: {
    filter: { id: /\/vue-router\// },
    handler: code => code.replaceAll('sessionStorage', '({})'),
  },
}

/** The pages. They are opened from file://, so every address in them is relative. */
export default defineConfig({
  root: 'app/start',
  base: './',
  plugins: [identity, bridge, vue(), kitStyles, quickRouter],
  build: {
    outDir: '../../dist',
    emptyOutDir: true,
    target: 'chrome130',
    modulePreload: {
      polyfill: false,
      resolveDependencies: (_file, needed, { hostType }) =>
        hostType === 'html' ? needed : needed.filter(file => file.endsWith('.css')),
    },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: {
        bridge: 'bridge/install.ts',
        main: 'app/start/index.html',
        splash: 'app/start/splash.html',
        toast: 'app/start/toast.html',
        window: 'app/start/window.html',
      },
      output: {
        codeSplitting: {
          groups: [
            { name: 'bridge', test: /\/bridge\//, priority: 1 },
            { name: 'ground', test: /\/start\/(fonts|tokens)\.css/, priority: 1 },
            { name: 'initial', tags: ['$initial'], test: /^(?!.*(\.html|\/start\/(main|window)\.ts)).*$/ },
          ],
        },
      },
    },
  },
})
