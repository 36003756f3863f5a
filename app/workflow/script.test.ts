/*
 * Checks how conditions are compiled with their references, and what validation reports. The
 * conditions run in the test's own global scope, so a referenced value that became code would
 * leave a trace on `globalThis`.
 */
import { expect, test } from 'vitest'
import { validateWorkflow } from './validate'
import { compileCondition } from './script'
import { draw } from './fixture'

/**
 * `Name` holds quotes of each kind, a backslash and a text that looks like a reference. It has 17
 * characters, so the case that adds "!" expects 18.
 */
const variables = {
  Count: { n: 3 },
  Form: { Name: `it's "5" \\ \`\${a}\``, yes: 'yes', list: ['a'], pattern: '^it.s/?', empty: '' },
  // What a model, a file's name or a caller may try.
  Evil: {
    code: 'globalThis.broken = true',
    quote: "' || (globalThis.broken = true) || '",
    template: '${globalThis.broken = true}',
    pattern: '/.test("") || (globalThis.broken = true) || /[',
    line: '\nglobalThis.broken = true',
  },
}

/** The name of the case is the condition itself. */
test.each<[string, boolean]>([
  ['function() { return true; }', true],
  ['async function(input) { return !Object.keys(input).length }', true],
  ['input => false', false],
  ['return 1 > 0;', true],
  ['1 > 0;', true],
  ['1 > 0 // always', true],
  ['function () { return ${Count.n} > 2 }', true],
  ['${Count.n} + 1 === 4', true],
  ['${Form.list}.length === 1 && ${Form.list}[0] === "a"', true],
  ["'${Form.yes}' === 'yes'", true],
  [`"\${Form.Name}" === 'it\\'s "5" \\\\ \`\${' + 'a}\`'`, true],
  ['`${Form.Name}!`.length === 18', true],
  ["/${Form.pattern}$/i.test('IT-S')", true],
  ['4 / ${Count.n} / 1 > 1', true],
  ['true /* ${Evil.line} */ // ${Evil.line}', true],
  ['${Evil.code}', true],
  ['${Count.n} / ${Evil.code} / 1 > 0', false],
  ['(${Count.n} ) / ${Count.n} / 1 === 1', true],
  ["'${Evil.quote}' === ''", false],
  ['"" + `${Evil.template}` === ""', false],
  ['/${Evil.pattern}/.test("")', false],
  ["'${Evil.line}' === ''", false],
  ['${Form.lost}', false],
])('%s', async (code, holds) => {
  // Only the truth of the answer counts. `Evil.code` alone is a text that is not empty and
  // therefore holds, without having run; 3 divided by it is NaN, which is not above 0.
  expect(!!(await compileCondition(code, variables)())).toBe(holds)
  expect(globalThis).not.toHaveProperty('broken')
})

test('a workflow is refused with all reasons that are found before it runs', async () => {
  const code = (code?: string) => ({ type: 'IfElse', data: { type: 'code', code } })
  // Start does not lead to this node, and the expected reasons do not mention its unknown type.
  const aside = { type: 'Nothing' }
  const document = draw(
    { a: code('return 1'), b: code('(1'), c: code(), d: { type: 'IfElse' }, e: { type: 'Gone' }, aside },
    'start a b c d e a, aside aside',
  )
  // The comparison fixes the order as well as the number of reasons.
  expect((await validateWorkflow(document)).errors).toEqual([
    '工作流包含循环',
    "节点 a 检查失败: 代码语法错误: Unexpected token 'return'",
    "节点 b 检查失败: 代码语法错误: Unexpected token ';'",
    '节点 c 检查失败: 代码未配置',
    '节点 d 检查失败: 类型未配置',
    '未找到节点类型 Gone 的调度器',
  ])
})
