// What a script can say that runs otherwise than it reads, and the words for it. Each text stands under its code in
// the catalogues of `scriptingUi.phrases` too, where the Chinese one must be the same.
import { UNDEFINED_FUNCTION, UNDEFINED_NAME } from '#packages/core/scripts/PineScriptResult.ts'
import type { SourcePosition } from '#pine/syntax/PineAst.ts'

/** Names and code stand between backquotes, so that a translation can find them. */
const FINDING_TEXTS = {
  unknownFunction: UNDEFINED_FUNCTION,
  unknownName: UNDEFINED_NAME,
  writeInstead: '。请写 `{code}`',
  loopNeverRuns: '这个循环只向上计数，所以从不运行。请写负的步长，例如 `by -1`',
  loopCountsUp: '这个循环只向上计数。要向下计数，请写负的步长，例如 `by -1`',
  argumentPosition: '`{function}` 第 {position} 个不带名称的参数是 `{parameter}`。请写 `{code}`',
  skippedWhenFalse: '当 `and` 左边不成立时，`{function}` 不会计算，并漏掉那根 K 线。请先在上一行把它存入变量',
  skippedWhenTrue: '当 `or` 左边成立时，`{function}` 不会计算，并漏掉那根 K 线。请先在上一行把它存入变量',
  skippedInBranch: '`{function}` 只在这个分支运行的 K 线上计算，并漏掉其他 K 线。请先在分支之前把它存入变量',
  skippedHistory: '这里只能回看这个位置运行过的 K 线。请先把方括号前的表达式存入变量，并放在条件之前',
  declaredTwice: '函数 `{name}` 声明了不止一次，所有调用都由最后一个回答。请给它们不同的名称',
  changesOuter: '这里改变的是外层的 `{name}`。请换一个名称；如果本意如此，请写 `:=`',
  assignsNothing: '这一行没有赋值。请写 `{code}`',
  withoutEffect: '从 `{code}` 起，这一行的其余部分不起作用',
  unclosedText: '这段文字没有结尾的引号，到行尾为止。请补上引号；跨越多行时请用三个引号',
  endlessText: '这段文字没有结尾的三个引号，因此脚本的其余部分都算作文字。请补上引号',
  unknownArgument: '`{function}` 没有名为 `{name}` 的参数，因此它被忽略',
  extraArgument: '`{function}` 从第 {position} 个参数起都会忽略',
  declaredTimeframe: '脚本总是按图表的周期计算，不按这里声明的周期。请用 `request.security` 请求其他周期',
  withoutResult: '`{function}` 不改变数组，只给出结果。请写 `{code}`',
  textPlusNumber: '文字与数字相加的结果是 na。请写 `{code}`',
  outsideRequest: '`{name}` 在请求中是 na。请在请求之外使用它',
  notInRequest: '请求无法计算 `{name}`，结果是 na',
  refusedStatement: '请求无法计算函数 `{function}`，结果是 na。请在其中只写赋值，以及作为最后一句的 `if`',
  lowerTimeframeTuple: '`request.security_lower_tf` 按 K 线给出数组，不能这样拆开。请为每个数值单独写一个请求',
  twoSeriesRsi: '`{function}` 的第二个参数是长度，不能是数列。请写 `{code}`',
  inLibrary: '库 `{path}` 第 {line} 行：',
  chartValue:
    '请求中的 `{name}` 取自图表自身的 K 线。请用 `c ? a : b` 给它赋值，或在请求中调用一个以 `if` 作为最后一句的函数',
  chartValueOfTuple: '请求中的 `{name}` 取自图表自身的 K 线。请写 `{code}`',
  chartValueOnly: '请求中的 `{name}` 取自图表自身的 K 线，因为请求无法计算 `{function}`',
  emptyTimeframe: '周期为空文字时，请求的结果是 na。请写 `tf == "" ? timeframe.period : tf`',
  unknownTimeframe: '`{timeframe}` 不是周期。请写分钟数，或 `D`、`W`、`M`、`3M`、`12M`',
  requestTimeframe:
    '请求不支持周期 `{timeframe}`，结果是 na。请写 1 到 1440 的分钟数，或 `D`、`W`、`M`。季度和年请从 `timeframe.change("12M")` 起自行累计',
  dateFormat: '`str.format` 不会格式化日期，只写出数字。请用 `str.format_time`',
  arrayAsMatrix: '`matrix.mult` 不接受数组，结果是 na。请先用 `matrix.add_col` 把数组放进矩阵',
  gradientFill: '`fill` 不能画渐变色带，所以没有画出。请写 `fill(plot1, plot2, color)`',
  tuplePlotted: '`plot` 只能画一个数值，这里却有多个，所以没有画出。请先写 `[a, b] = …`，再画其中一个',
} as const

/** What only a `fill` with a gradient is given. */
export const GRADIENT_ARGUMENT = /^(?:top|bottom)_(?:value|color)$/

export type FindingCode = keyof typeof FINDING_TEXTS
export type FindingParams = Record<string, string>

/** One place in a script. Lines and columns are those of its source. */
export interface Finding extends SourcePosition {
  code: Exclude<FindingCode, 'writeInstead' | 'inLibrary'>
  /** Where it is in a library. The finding's own place is then that of the script's `import`. */
  library?: SourcePosition & { path: string }
  params?: FindingParams
  /** The function, constant or variable that nothing answers to. */
  unknownName?: string
  /** What to write in place of the unknown name or argument. */
  suggestion?: string
  /** Whether it happens depends on the inputs or data of a run, which then says so itself. */
  isPossible?: true
}

/** Looks a text up in some language and fills it in. */
type Say = (code: FindingCode, params?: FindingParams) => string

/** The whole message, in the language that `say` speaks. */
export function describeFinding({ code, params, unknownName, suggestion, library }: Finding, say: Say): string {
  const place = library ? say('inLibrary', { path: library.path, line: String(library.line) }) : ''
  const text = place + say(code, params)
  const subject = unknownName === undefined ? text : `${text}: ${unknownName}`
  return suggestion === undefined ? subject : subject + say('writeInstead', { code: suggestion })
}

/** The engine's own words. Whoever shows them translates them, as all its messages. */
export const sayInChinese: Say = (code, params = {}) =>
  FINDING_TEXTS[code].replace(/\{(\w+)\}/g, (placeholder, name: string) => params[name] ?? placeholder)

/** What only the run of a script can tell. */
export const RUN_WARNINGS = {
  loopCountsUp: FINDING_TEXTS.loopCountsUp,
  arrayAsMatrix: FINDING_TEXTS.arrayAsMatrix,
  declaredTimeframe: FINDING_TEXTS.declaredTimeframe,
  gradientFill: FINDING_TEXTS.gradientFill,
  tuplePlotted: FINDING_TEXTS.tuplePlotted,
}
