/*
 * Builds the flat lint configuration: the recommended TypeScript and Vue rules, a few house rules,
 * a ban on import cycles, and the borders between folders. Each border is an entry that turns a
 * list of folder names into patterns for relative imports climbing with "../", so imports that
 * start with "./" are not touched. Where several entries match a file and set the same rule, the
 * last one replaces the options of the others, so the order of the list matters.
 */
import { createNodeResolver, importX } from 'eslint-plugin-import-x'
import vue from 'eslint-plugin-vue'
import typescript from 'typescript-eslint'

/** Who may import whom. Everyone may import `contract`. */
const closed = (files, ...folders) => ({
  files: [`${files}/**/*.{ts,vue}`],
  ignores: ['**/*.{test,fixture}.ts'],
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
/**
 * As above, but `import type` from these folders stays allowed, since nothing of it remains at run
 * time.
 */
const types = names => names.split(' ').map(name => ({ name, types: true }))

/**
 * Forbidden to app and pages alike. Names are parts of a regular expression: "service/.+" bars
 * what lies inside that folder. The subjects need this list again, because their own entry
 * replaces the one for `app` rather than adding to it.
 */
const outside = [...all('shell host service/.+'), ...types('bridge')]
/** The subjects of the pages. Each uses only those before it. */
const subjects =
  'lib task components user layout provider server model voice speech avatar video-editor tool workflow live setting page'.split(
    ' ',
  )

const browserTooltip = 'The tooltip of a window is `data-tip`.'

/**
 * For "tool", the slice after its index bars workflow, live, setting and page, with types of
 * workflow let through; "page", being last, is held only by `outside`.
 */
export default [
  { ignores: ['dist', 'dist-host', 'pictures', 'resources', 'coverage'] },
  ...typescript.configs.recommended,
  ...vue.configs['flat/essential'],
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', caughtErrors: 'none' }],
      'vue/multi-word-component-names': 'off',
      'no-undef': 'off',
      'vue/no-restricted-v-bind': ['error', { argument: 'title', element: '/^[a-z]/', message: browserTooltip }],
      'vue/no-restricted-static-attribute': ['error', { key: 'title', element: '/^[a-z]/', message: browserTooltip }],
      'no-restricted-syntax': [
        'error',
        {
          selector: 'ObjectExpression > SpreadElement > ObjectExpression',
          message: 'Write the members of an object plainly, each on its line.',
        },
      ],
    },
  },
  {
    files: ['**/*.{ts,vue}'],
    languageOptions: { parserOptions: { parser: typescript.parser } },
    plugins: { 'import-x': importX },
    settings: {
      'import-x/resolver-next': [createNodeResolver({ extensions: ['.ts', '.vue'] })],
      'import-x/parsers': { '@typescript-eslint/parser': ['.ts'], 'vue-eslint-parser': ['.vue'] },
      'import-x/extensions': ['.ts', '.vue'],
    },
    rules: { 'import-x/no-cycle': 'error' },
  },
  closed('contract', ...all('texts service shell host bridge app pages')),
  closed('texts', ...all('service shell host bridge app pages')),
  closed('service', ...all('texts shell host bridge app pages')),
  closed('shell', ...all('service/(?!socket) host bridge app pages')),
  closed('host', ...all('bridge app pages')),
  closed('bridge', ...all('shell host app pages')),
  closed('app', ...outside),
  ...subjects.map((subject, index) =>
    // A tool names its workflow node, without needing any of it.
    closed(
      `app/${subject}`,
      ...outside,
      ...subjects.slice(index + 1).map(name => ({ name, types: subject === 'tool' && name === 'workflow' })),
    ),
  ),
  closed('pages', ...outside),
]
