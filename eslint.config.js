import vue from 'eslint-plugin-vue'
import typescript from 'typescript-eslint'

/** Who may import whom. Everyone may import `contract`. */
const closed = (files, ...folders) => ({
  files: [`${files}/**/*.{ts,vue}`],
  ignores: ['**/*.test.ts'],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: folders.map(folder => ({
          regex: `^(\\.\\./)+${folder.name}(/|$)`,
          allowTypeImports: folder.types ?? false,
          message: `${files} does not use ${folder.name}.`,
        })),
      },
    ],
  },
})
const all = names => names.split(' ').map(name => ({ name }))
const types = names => names.split(' ').map(name => ({ name, types: true }))

export default [
  { ignores: ['dist', 'dist-host', 'resources', 'coverage'] },
  ...typescript.configs.recommended,
  ...vue.configs['flat/essential'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: typescript.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', caughtErrors: 'none' }],
      'vue/multi-word-component-names': 'off',
      'no-undef': 'off',
    },
  },
  closed('contract', ...all('service shell host bridge app pages')),
  closed('service', ...all('shell host bridge app pages')),
  closed('shell', ...all('service host bridge app pages')),
  closed('host', ...all('bridge pages'), { name: 'app/(?!lang)' }),
  closed('bridge', ...all('shell host app pages')),
  closed('app', ...all('shell host service/.+'), ...types('bridge')),
  closed('pages', ...all('shell host service/.+'), ...types('bridge')),
]
