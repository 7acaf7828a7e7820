/*
 * Checks what `PineParser` makes of short scripts, with tables of sources and expected results.
 * Expressions and layouts are compared through `outline`, which flattens a tree to one line, while
 * the statement rows match chosen fields that such a line leaves out, such as positions and type
 * annotations. One layout test asks `PineLexer` directly, since `Indent` and `Dedent` tokens do
 * not show in a tree. Error rows check messages and hints apart, and `fill` builds scripts close
 * to the length limit to check nesting depth and running time.
 */
import { describe, expect, test } from 'vitest'
import { MAX_PINE_SCRIPT_LENGTH } from '#pine/limits.ts'
import type { PineNode } from './PineAst.ts'
import { PineLexer } from './PineLexer.ts'
import { PineParser, readScriptDeclarationMeta } from './PineParser.ts'
import { PineSyntaxError } from './tokens.ts'
import { childrenOf } from './walk.ts'

const parse = (source: string) => new PineParser().parse(source)

/** The tree in one line: each node as its operator, name or kind, with its children in parentheses. */
function outline(node: PineNode): string {
  const inner = childrenOf(node).map(outline).join(' ')
  // These wrappers print only their children, so `f(1)` gives `FunctionCall(f 1)`. The name of a
  // named argument is lost here, so a case about argument names belongs in the statements table.
  if (['Program', 'ExpressionStatement', 'Argument'].includes(node.type)) return inner
  const { operator, name, property, value } = node as unknown as Record<string, string | undefined>
  const kind = node.type.replace(/Statement|Expression|Literal/, '')
  // An absent field joins as an empty string, so a node without a name, property or operator falls
  // back to its literal value or its kind. `??` keeps values such as 0 and false, and a null value
  // counts as an object, so it prints the kind.
  const head = [name, property, operator].join('') || (typeof value === 'object' ? kind : String(value ?? kind))
  return inner ? `${head}(${inner})` : head
}

describe('expressions', () => {
  // The nesting shows how tightly operators bind: `a > b == c < d` compares two comparisons. A
  // second `<` in a row does not chain: `x = a < b < c` ends after `a < b`, and `c` becomes a
  // statement of its own. After a dot the lexer looks up no keyword, which makes `a.not` a member.
  test.each([
    ['a + b * c', '+(a *(b c))'],
    ['a - b - c', '-(-(a b) c)'],
    ['-x[1] * b', '*(-(Index(x 1)) b)'],
    ['a ? b : c ? d : e', 'Conditional(a b Conditional(c d e))'],
    ['not a == b AND c or d', 'or(and(not(==(a b)) c) d)'],
    ['a > b == c < d', '==(>(a b) <(c d))'],
    ['x = a < b < c', 'x(<(a b)) c'],
    ['x = not a < b < c', 'x(not(<(a b))) c'],
    ['x = p and a < b < c', 'x(and(p <(a b))) c'],
    ['a.b < c', '<(b(a) c)'],
    ['na(na)', 'FunctionCall(na Na)'],
    ['[1., .5, 1.5e-3,]', 'Array(1 0.5 0.0015)'],
    ['a.not', 'not(a)'],
    ['x[1] := 2', 'Index(x 1) 2'],
    ['均线 = 1; b = 2', '均线(1) b(2)'],
    ['var array<float> a = array.new<float>(5)', 'a(FunctionCall(new_float(array) 5))'],
  ])('%s', (source, expected) => expect(outline(parse(source))).toBe(expected))

  // An unclosed single-quoted text ends with its line and is recorded as a lapse, so the parse
  // still succeeds and `x` is read as code.
  test.each([
    [String.raw`"a\"b\n"`, 'a"b\n'],
    ["'never closed\nx", 'never closed'],
    ['"""two\nlines"""', 'two\nlines'],
  ])('the string %j', (source, value) => expect(parse(source).body[0]).toMatchObject({ expression: { value } }))
})

describe('lines and blocks', () => {
  // A joined line never reaches the indent stack. In the `"and" continues a header` row, `and`
  // stands at width 6 but opens nothing, so `x := 1` at width 4 is still deeper than 0 and opens
  // the block. A minus may begin a statement, so after `=>` it opens the body, whereas `*`
  // continues the header.
  test.each([
    ['a deeper operator continues', 'x = a\n    + b', 'x(+(a b))'],
    ['an operator at the same level does not', 'x = a\n+ b', 'x(a) +(b)'],
    ['an operator at the end continues past a comment', 'x = a and\n// why\n\n   b', 'x(and(a b))'],
    ['a minus begins a body', 'f(x) =>\n    -x', 'f(x -(x))'],
    ['"and" continues a header', 'if a\n      and b\n    x := 1\ny = 2', 'If(and(a b) x:=(1)) y(2)'],
    ['a comparison continues a header', 'if a\n    > b\n    x := 1', 'If(>(a b) x:=(1))'],
    ['a product continues a header', 'while a\n  * b > 1\n    break', 'While(>(*(a b) 1) Break)'],
    ['"or" continues in brackets', 'x = (a\n  or b)', 'x(Paren(or(a b)))'],
    [
      'any operator continues in brackets',
      'x = f(a\n+ b,\n  c\n  ? d\n  : e)',
      'x(FunctionCall(f +(a b) Conditional(c d e)))',
    ],
    ['== follows a comparison in a header', 'if a > b == true\n    x := 1', 'If(==(>(a b) true) x:=(1))'],
    ['a body on the header’s line', 'if c x := 1\ny = 2', 'If(c x:=(1)) y(2)'],
    ['a body with a block of its own', 'f(k) => switch k\n    1 => a\ny = 2', 'f(k Switch(k SwitchCase(1 a))) y(2)'],
    ['else goes with its own level', 'if a\n    if b\n        x\nelse\n    y', 'If(a If(b x) y)'],
    ['an if in an else block', 'if a\n    x\nelse\n    if b\n        y\n    z', 'If(a x If(b y) z)'],
    ['a stray indentation ends no block', 'if a\n    x\n        y\n    z\nw', 'If(a x y z) w'],
    ['a default case ends no block', 'f() =>\n    switch\n        => x := 1\n    x\ny', 'f(Switch(x:=(1)) x) y'],
    ['tabs, blanks and all line ends', 'if a\r\n\tx\r    y\n  \nz', 'If(a x y) z'],
    ['once with a block', 'once a\n    x\nonce = 1', 'Once(a x) once(1)'],
    ['keywords as parameters', 'ma(type, string method) =>\n    type == method', 'ma(type method ==(type method))'],
    ['an export is passed over', 'export f(x) => x\ny', 'y'],
  ])('%s', (_, source, expected) => expect(outline(parse(source))).toBe(expected))

  test('a width between two levels closes the deeper one and opens none', () => {
    const tokens = new PineLexer('a\n    b\n        c\n      d').tokenize()
    const layout = tokens.filter((token) => token.type.endsWith('dent')).map(({ type, line }) => `${type} ${line}`)
    expect(layout).toEqual(['Indent 2', 'Indent 3', 'Dedent 4', 'Dedent 4'])
  })
})

describe('statements', () => {
  // Matching against `[expected]` also demands exactly one statement, so a source that falls apart
  // into two fails even if the first one fits. Fields not listed are not compared. A member call
  // is placed at its dot, hence column 3 for `ta.sma`, and `end` is the column just past the last
  // character.
  test.each<[string, object]>([
    ['series float x = close', { name: 'x', varType: 'none', typeAnnotation: 'float', column: 1 }],
    ['varip lib.Point[] p = na', { name: 'p', varType: 'varip', typeAnnotation: 'array' }],
    ['[a, b] = f()', { name: 'a', isDestructuring: true, destructuredNames: ['a', 'b'] }],
    ['a.b.c += 1', { type: 'MemberAssignment', object: 'a', chain: ['b'], property: 'c', operator: '+=' }],
    ['INDICATOR("A", overlay=true)', { kind: 'indicator', args: [{ name: '' }, { name: 'overlay' }] }],
    ['plot(close)', { end: { line: 1, column: 12 }, expression: { column: 1 } }],
    ['ta.sma(close, 14)', { expression: { column: 3, callee: { column: 3 } } }],
    ['map.new<string, float>()', { expression: { callee: { property: 'new', typeArgs: ['string', 'float'] } } }],
    [
      'var int n = if a\n    1\nelse if b\n    2\nelse\n    3',
      { assignTo: 'n', assignVarType: 'var', cases: [{ line: 1, column: 1 }, { line: 3 }], defaultCase: [{ line: 6 }] },
    ],
    ['for i = 0 to 10 by 2\n    x', { type: 'ForStatement', variable: 'i', step: { value: 2 } }],
    ['for [i, v] in list\n    x', { type: 'ForInStatement', indexVariable: 'i', variable: 'v' }],
    ['for int i = 0 to 3\n    x', { type: 'ForStatement', variable: 'i' }],
    ['for [int i, array<float> v] in list\n    x', { indexVariable: 'i', variable: 'v' }],
    [
      'type P\n    float x = 0\n    varip int n\n    y: string',
      { fields: [{ name: 'x', defaultValue: { value: 0 } }, { typeAnnotation: 'int' }, { typeAnnotation: 'string' }] },
    ],
    ['enum E\n    A = "first"\n    B', { members: ['A', 'B'], memberTitles: ['first', null] }],
    ['enum Join\n    AND\n    OR = "or"\n    not', { members: ['AND', 'OR', 'not'] }],
    [
      'type P\n    string type = "a"\n    int to\n    by: int',
      { fields: [{ name: 'type' }, { name: 'to' }, { name: 'by' }] },
    ],
    ['method sum(array<float> a, n = 2) => n', { name: 'array.sum', isMethod: true }],
    ['method twice(float x) => x', { name: 'twice' }],
    ['import user/Lib/2 // why', { path: 'user/Lib/2', alias: 'Lib' }],
    ['import a/b as L', { path: 'a/b', alias: 'L' }],
  ])('%j', (source, expected) => expect(parse(source).body).toMatchObject([expected]))

  // The directive counts only as the first token after line breaks. Plain comments make no tokens,
  // so a licence may precede it, but after `x` it is passed over and the default of 5 holds.
  test.each([
    ['\uFEFF//@version=6\nx', 6],
    ['// licence\n  \n//@version=6\nx', 6],
    ['x\n//@version=6', 5],
  ])('the version of %j', (source, version) => expect(parse(source).version).toBe(version))

  test('only named literals of the first declaration describe a script', () => {
    // The positional "A" has an empty name and is ignored, and the second declaration is never
    // looked at.
    const program = parse('strategy("A", title="B", overlay=true)\nindicator(title="C")')
    expect(readScriptDeclarationMeta(program)).toEqual({
      kind: 'strategy',
      title: 'B',
      overlay: true,
      language: 'pine',
    })
  })
})

describe('errors', () => {
  // A string given to `toThrow` needs to be only a part of the message. The colour and foreign
  // operator errors come from the lexer, before any token is parsed. `a < b < c` is an error here
  // because a header must end with its line, unlike in an assignment.
  test.each([
    [' \n', '脚本内容不能为空'],
    ['x = #fff', "无效的颜色格式 '#fff' (第1行第5列)，应为 #rrggbb 或 #rrggbbaa"],
    ['if !ready\n    x', "无效的运算符 '!' (第1行第4列)，应为 not"],
    ['x = 1\ny = a && b', "无效的运算符 '&' (第2行第7列)，应为 and"],
    ['if a < b < c\n    x', 'Expected Newline at line 1, column 10, got Lt'],
    ['if a b\n    x', 'Expected Newline at line 1, column 6, got Identifier'],
    ['for i = 0 to 9 step 2\n    x', 'Expected Newline at line 1, column 16, got Identifier'],
    ['if a\n    x\nelse b\n    y', 'Expected Newline at line 3, column 6, got Identifier'],
    ['if a\n    x\ny\nelse\n    z', 'Expected If at line 4, column 1, got Else'],
    ['float x', 'Expected Assign at line 1, column 8, got Newline'],
    ['type = 1', 'Expected Identifier at line 1, column 6, got Assign'],
    ['x := if a\n    1', 'Expected expression after assignment at 1:1'],
    ['y = 2 * (a or)', "Expected expression after 'or' at 1:10"],
    ['type P\n    x', 'Expected field declaration (<type> <name>) at line 2, column 5, got Identifier'],
    ['x = once\n    1', 'once 结构没有返回值，不能赋给变量（第 1 行）'],
  ])('%j', (source, message) => expect(() => parse(source)).toThrow(message))

  const lineBreak = '请在同一行开始写，只在运算符或逗号之后换行'
  const blockValue = '请先写 `y = if …` 或 `y = switch …`，再写 `x := y`'
  const loopValue = '循环不给出值。请先写 `x = 0`，再在循环中写 `x := …`'
  const languageWord = '`type`、`enum` 和 `method` 是语言的关键字。请换一个名称'
  const quotes = '文字跨越多行时，请用三个引号（"""）括起来；否则请补上结尾的引号'
  test.each([
    ['x =\n    close', lineBreak],
    ['x :=\n    close', lineBreak],
    ['x = (\n    close)', lineBreak],
    ['x = (close\n    )', lineBreak],
    ['x := switch\n    a => 1', blockValue],
    ['x += if a\n    1', blockValue],
    ['x = for i = 1 to 3\n    i', loopValue],
    ['type = input("SMA")', languageWord],
    ['var enum = 1', languageWord],
    ['x = "one\ntwo\nif (three"\n    y', quotes],
    ['x = "one\ntwo | three"', quotes],
    ['f(x) =>\n     x > 1 ? 2\n    : 3', '接续上一行的行要比它缩进得更深'],
    ['x = close +', undefined],
  ])('%j has the hint %s', (source, hint) => {
    // Unlike the messages, a hint must match as a whole.
    expect(() => parse(source)).toThrow(expect.objectContaining({ hint }))
  })

  // An exhausted stack would raise another kind of error, which `parse` passes on. Some pieces are
  // well formed when repeated: `a+` gives a plain sum that a loop reads, so it takes the height
  // check to refuse it.
  test.each(['(', '[', 'f(', 'not ', '-', 'a+', 'a.', 'a?b:', 'if a ', 'f()=>'])(
    'endless %j is one syntax error, not an exhausted stack',
    (piece) => expect(() => parse(`${fill(piece)}a`)).toThrow(PineSyntaxError),
  )

  // Looking ahead from every token would take minutes on these, far beyond the time limit of a test.
  test.each(['int<int ', 'a<int<', 'once ', 'if a b ', 'series ', '\n and a b'])(
    'a long run of %j is read',
    (piece) => {
      expect(parse(`a ${fill(piece)} a = 1`).body).not.toEqual([])
    },
  )

  test('a table of 300 branches is not too deep', () => {
    // The `else if` branches lie side by side in one list of cases, but each `a ? b :` nests in
    // the one before, so the height limit must leave room for 300 conditionals.
    expect(parse(`if a\n    x\n${'else if a\n    x\n'.repeat(300)}y = ${'a ? b : '.repeat(300)}c`).body).toHaveLength(2)
  })
})

function fill(piece: string): string {
  // The 10 spare characters leave room for what the callers add, at most 8. A script over the
  // limit would be refused with a `PineSyntaxError` too, and the nesting test would then pass
  // without reading any nesting. `repeat` cuts off the fraction: with a limit of 100, an
  // 8-character piece would give 90 / 8 = 11.25, so 11 copies.
  return piece.repeat((MAX_PINE_SCRIPT_LENGTH - 10) / piece.length)
}
