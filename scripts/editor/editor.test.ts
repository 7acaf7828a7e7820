import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { matchArguments } from '#pine/runtime/PineBuiltin.ts'
import { getPineStdlibNames, registerAllPineStdlib } from '#pine/runtime/registry.ts'
import { findPineFunction, PINE_FUNCTIONS } from './functions/functionTable.ts'
import { buildPineKnowledgeBaseText } from './functions/pineKnowledgeBase.ts'
import { completionsAt, hoverAt, signatureHelpAt } from './language/pineAssistance.ts'
import { describeDiagnostic, translateScriptMessage } from './translateScriptMessage.ts'
import { isScriptDirty } from './unsavedScriptGuard.ts'

const BUILTINS = registerAllPineStdlib()
const DECLARATIONS = ['indicator', 'strategy']

const ENGINE_SOURCES = import.meta.glob<string>(
  ['/pine/**/*.ts', '!/pine/**/*.{test,testing,bench}.ts', '!/pine/engine/completions.ts'],
  { eager: true, query: '?raw', import: 'default' },
)

test('the table describes every function of the engine, and no other', () => {
  const functions = getPineStdlibNames().filter((name) => BUILTINS.get(name)!.value === undefined)
  expect(functions.filter((name) => !findPineFunction(name))).toEqual(['williamsr'])
  expect(PINE_FUNCTIONS.map(({ name }) => name).filter((name) => !BUILTINS.has(name))).toEqual(DECLARATIONS)
})

test('each parameter is one that the engine takes, by its name and at its position', () => {
  const wrong = PINE_FUNCTIONS.flatMap(({ name, params }) => {
    const builtin = BUILTINS.get(name)
    // The others take any number of values, or give a position several meanings.
    if (!builtin || typeof builtin.params === 'function' || builtin.params.length === 0) return []
    return params.flatMap((param, position) => {
      const [taken = -1] = matchArguments(builtin, [param.name])
      const isRight =
        param.isNameOnly || (builtin.params as string[])[position] === '' ? taken >= 0 : taken === position
      return isRight || param.name === '…' ? [] : [`${name}: ${param.name}`]
    })
  })
  expect(wrong).toEqual([])
})

test('no message of the engine keeps a Chinese character in English', async () => {
  await speak('en')
  const messages = Object.values(ENGINE_SOURCES)
    .flatMap((source) => source.replace(/\/\*[^]*?\*\/|^\s*\/\/.*/gm, '').match(/`[^`]*`|'[^'\n]*'/g) ?? [])
    .filter((text) => /\p{Script=Han}/u.test(text))
    .map((text) => text.slice(1, -1).replace(/\$\{[^}]*\}/g, '7'))
  expect(messages.length).toBeGreaterThan(100)
  expect(messages.map(translateScriptMessage).filter((text) => /[\p{Script=Han}（），。：]/u.test(text))).toEqual([])
})

test.each([
  ['函数未定义: foo', 3, 'Line 3: Unknown function: foo'],
  [
    "无效的运算符 '&&' (第2行第5列)，应为 and",
    undefined,
    "Line 2: Invalid operator '&&' (line 2, column 5). Write and",
  ],
  ['脚本执行超时', undefined, 'The script ran out of time'],
])('%s is told with its line', async (message, line, told) => {
  await speak('en')
  expect(describeDiagnostic({ message, line, type: 'runtime' })).toBe(told)
})

test('completion, hover and signature help', async () => {
  await speak('en')
  const offered = (before: string, word = '') => completionsAt(before, word).map(({ insertText }) => insertText)
  expect(offered('x = ta.')).toEqual(expect.arrayContaining(['sma(${1:source}, ${2:length})', 'vwap()', 'obv']))
  expect(offered('x = ta.')).not.toContain('if')
  expect(offered('syminfo.')).toEqual(['ticker', 'tickerid'])
  expect(offered('strategy.risk.')).toContain('max_position_size(${1:value})')
  expect(offered('', 'Bg')).toEqual(['bgcolor(${1:color})'])
  expect(hoverAt('x = ta.sma')).toMatchObject({
    startOffset: 4,
    text: expect.stringContaining('simple moving average'),
  })
  expect(hoverAt('x = mine.sma')).toBeUndefined()
  expect(hoverAt('x = sma', '(close, length)')).toMatchObject({ startOffset: 4 })
  expect(hoverAt('x = sma(close', ', length)')).toBeUndefined()
  expect(signatureHelpAt('plot(ta.sma(close, 3), ')).toMatchObject({
    signatures: [{ label: expect.stringMatching(/^plot\(/) }],
    activeParameter: 1,
  })
})

test('the reference counts its lists, and leaves an empty one out', () => {
  expect(buildPineKnowledgeBaseText(['a', 'b'], ['MA'])).toMatch(/简单移动平均[^]*（2 个）[^]*a, b[^]*（1 个）[^]*MA/)
  expect(buildPineKnowledgeBaseText(['a'])).not.toContain('内置指标列表')
})

test.each([
  [{ currentCode: 'a\r\n', currentScriptId: 's', savedCode: 'a\n' }, false],
  [{ currentCode: 'a ', currentScriptId: 's', savedCode: 'a' }, true],
  [{ currentCode: 'a', currentScriptId: 's', savedCode: null, draftBaseline: 'b' }, true],
  [{ currentCode: 'a', currentScriptId: 's' }, false],
  [{ currentCode: 'a', defaultTemplateCode: 'a' }, false],
  [{ currentCode: ' \n' }, false],
  [{ currentCode: 'a' }, true],
])('%o is unsaved: %s', (content, isDirty) => {
  expect(isScriptDirty(content)).toBe(isDirty)
})
