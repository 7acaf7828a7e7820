/*
 * Checks the words that the script editor shows: the function table, translated messages,
 * completions, hovers and the reference text, and also when a script counts as unsaved. Several
 * tests hold two sources against each other instead of a fixed text: the table against the
 * engine's registry, the engine's own strings against the translation, and the editor's findings
 * against the log. Tests that expect words of one language call `speak` first.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { analyzePineCompatibility } from '#pine/engine/analyzePineCompatibility.ts'
import { matchArguments } from '#pine/runtime/PineBuiltin.ts'
import { getPineStdlibNames, registerAllPineStdlib } from '#pine/runtime/registry.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { findPineFunction, PINE_FUNCTIONS } from '#pine/reference/functionTable.ts'
import { buildPineKnowledgeBaseText } from '#pine/reference/pineKnowledgeBase.ts'
import { completionsAt, hoverAt, signatureHelpAt } from './language/pineAssistance.ts'
import { describeDiagnostic, translateScriptMessage } from './translateScriptMessage.ts'
import { isScriptDirty } from './unsavedScriptGuard.ts'

const BUILTINS = registerAllPineStdlib()
const DECLARATIONS = ['indicator', 'strategy']

/**
 * The engine's files as plain text, so that a test can search them for messages.
 */
const ENGINE_SOURCES = import.meta.glob<string>(
  [
    '/pine/**/*.ts',
    '!/pine/**/*.{test,testing,bench}.ts',
    '!/pine/engine/completions.ts',
    '!/pine/reference/**',
    // Scripts, and not the engine's own words.
    '!/pine/templates/**',
  ],
  { eager: true, query: '?raw', import: 'default' },
)

test('the table describes every function of the engine, and no other', () => {
  // Entries with a `value` are left out, because only functions need a description.
  const functions = getPineStdlibNames().filter((name) => BUILTINS.get(name)!.value === undefined)
  expect(functions.filter((name) => !findPineFunction(name))).toEqual(['williamsr'])
  // The other direction: apart from these two declarations, the table may name nothing that the
  // registry lacks.
  expect(PINE_FUNCTIONS.map(({ name }) => name).filter((name) => !BUILTINS.has(name))).toEqual(DECLARATIONS)
})

test('each parameter is one that the engine takes, by its name and at its position', () => {
  // Wrong parameters are gathered as `function: parameter`, so one failure lists them all.
  const wrong = PINE_FUNCTIONS.flatMap(({ name, params }) => {
    const builtin = BUILTINS.get(name)
    // The others take any number of values, or give a position several meanings.
    if (!builtin || typeof builtin.params === 'function' || builtin.params[0] === '…') return []
    return params.flatMap((param, position) => {
      // Matching a single name tells which position the engine gives it. No answer becomes -1,
      // which fails both comparisons below.
      const [taken = -1] = matchArguments(builtin, [param.name])
      // Where the engine has no name for the position, or the parameter goes by name only, being
      // known at all is enough. Otherwise the positions must agree.
      const isRight =
        param.isNameOnly || (builtin.params as string[])[position] === '' ? taken >= 0 : taken === position
      return isRight || param.name === '…' ? [] : [`${name}: ${param.name}`]
    })
  })
  expect(wrong).toEqual([])
})

test('no message of the engine keeps a Chinese character in English', async () => {
  await speak('en')
  // Comments are cut out first, then literals in backticks or single quotes are collected. Those
  // with Chinese characters lose their quotes, and each inserted value becomes 7, so `第${n}行` is
  // tested as `第7行`.
  const messages = Object.values(ENGINE_SOURCES)
    .flatMap((source) => source.replace(/\/\*[^]*?\*\/|^\s*\/\/.*/gm, '').match(/`[^`]*`|'[^'\n]*'/g) ?? [])
    .filter((text) => /\p{Script=Han}/u.test(text))
    .map((text) => text.slice(1, -1).replace(/\$\{[^}]*\}/g, '7'))
  // Without this, a search that finds nothing would let the next line pass.
  expect(messages.length).toBeGreaterThan(100)
  expect(messages.map(translateScriptMessage).filter((text) => /[\p{Script=Han}（），。：]/u.test(text))).toEqual([])
})

test.each([
  [
    'Expected RParen at line 2, column 7, got Newline',
    'There should be `)` here, not the end of the line (line 2, column 7)',
  ],
  ['Expected If at line 4, column 1, got Else', 'There should be `if` here, not `else` (line 4, column 1)'],
  ["Expected expression after 'or' at 1:10", 'A value is missing after `or` (line 1, column 10)'],
  ['Expected expression after assignment', 'A value is missing'],
  ['Expected end expression in for at 3:1', 'A value is missing (line 3, column 1)'],
  ['[bar 0] Error: Too moody', 'Too moody (bar 1)'],
  ['[bar 6] 脚本执行超时', 'The script ran out of time (bar 7)'],
  // A script has written this into its log.
  ['Expected move: 5%', 'Expected move: 5%'],
])("the engine's %j is told in words, and a script's own line stays", async (message, told) => {
  await speak('en')
  expect(translateScriptMessage(message)).toBe(told)
  // The log translates what it is given, which may have been translated before.
  expect(translateScriptMessage(told)).toBe(told)
})

const SCRIPT_WITH_MISTAKES = `//@version=5
indicator("A")
lowest = close
for i = 5 to 0
    lowest := math.min(lowest, clsoe[i])
x = close > open and ta.crossover(close, ta.sma(close, len = 5))
line.new(0, 1, 2, 3, xloc.bar_time)
security("A", "D", close)
f(x) => x
f(x, y) => y
value = 1
if close > open
    value = 2
type Point
    float x
point = Point.new(1)
point.x = 3
isBetween = 0 < value < 2
title = "never closed
plot(value, title)
plot(request.security("", "D", close / syminfo.mintick + ta.tr))
log.info(str.format("{0,date,yyyy}", time))`

/**
 * Runs the script and translates its warnings at the time of the call, so `speak` has to come
 * first.
 */
const toldInLog = () =>
  runScript(SCRIPT_WITH_MISTAKES)
    .logs.filter(({ level }) => level === 'warn')
    .map(({ line, message }) => `${line}: ${translateScriptMessage(message)}`)

test.each(['zh-CN', 'en'] as const)('the editor tells mistakes in the words of the log (%s)', async (locale) => {
  await speak(locale)
  const issues = analyzePineCompatibility(SCRIPT_WITH_MISTAKES)!.unsupported
  const toldInEditor = issues.map(({ line, message }) => `${line}: ${message}`)
  // Both sides are sorted, because only the findings and their lines must agree, not their order.
  expect(toldInEditor.toSorted()).toEqual(toldInLog().toSorted())
})

test('what runs otherwise is told with what to write', async () => {
  await speak('en')
  expect(toldInLog()).toEqual([
    '4: This loop counts upwards only and never runs. Write a negative step, such as `by -1`',
    '5: Unknown name: clsoe',
    '6: While the left side of `and` is false, `ta.crossover` is not worked out and misses that bar. Put it into a variable on the line before',
    '6: `ta.sma` has no argument called `len`, so it is ignored. Write `length`',
    '7: Without a name, argument 5 of `line.new` is its `color`. Write `xloc = xloc.bar_time`',
    '8: Unknown function: security. Write `request.security(symbol, timeframe, expression)`',
    '10: The function `f` is declared more than once, and the last one answers all calls. Give each a name of its own',
    '13: This changes the `value` outside the block. Use another name, or write `:=` if that is meant',
    '17: This line assigns nothing. Write `point.x := …`',
    '18: From `<` on, the rest of this line has no effect',
    '19: This text has no closing quote and ends with the line. Add the quote, or use three for several lines',
    '21: `syminfo.mintick` is na within a request. Use it outside the request',
    '21: A request cannot work out `ta.tr`, so the result is na',
    '22: `str.format` writes a date as a bare number. Use `str.format_time`',
  ])
})

// A given line is put in front. Without one it is taken from the message, as with `第2行`, and a
// message that names none gets no line.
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
  // What is typed matches regardless of case: `Bg` finds `bgcolor`.
  expect(offered('', 'Bg')).toEqual(['bgcolor(${1:color})'])
  expect(hoverAt('x = ta.sma')).toMatchObject({
    startOffset: 4,
    text: expect.stringContaining('simple moving average'),
  })
  // The `sma` of an unknown namespace must not be explained as `ta.sma`.
  expect(hoverAt('x = mine.sma')).toBeUndefined()
  // The second argument is the text after the first. A bare `sma` is explained when a bracket
  // follows, and the offset 4 skips `x = `.
  expect(hoverAt('x = sma', '(close, length)')).toMatchObject({ startOffset: 4 })
  expect(hoverAt('x = sma(close', ', length)')).toBeUndefined()
  // The inner call is closed, so the last comma belongs to `plot`. Counted from 0, its argument 1
  // is next.
  expect(signatureHelpAt('plot(ta.sma(close, 3), ')).toMatchObject({
    signatures: [{ label: expect.stringMatching(/^plot\(/) }],
    activeParameter: 1,
  })
})

test('the reference counts its lists, and leaves an empty one out', () => {
  // `[^]*` also runs across line ends, so each count is tied to the list that comes after it.
  expect(buildPineKnowledgeBaseText(['a', 'b'], ['MA'])).toMatch(/简单移动平均[^]*（2 个）[^]*a, b[^]*（1 个）[^]*MA/)
  expect(buildPineKnowledgeBaseText(['a'])).not.toContain('内置指标列表')
})

// Line endings make no difference, but a trailing space does. With an id, the draft's baseline
// stands in for a saved code of null, and with nothing to compare the script is not unsaved.
// Without an id, a text that is blank or equals the template is not unsaved either.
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
