// Arguments that a call gives and that do something else than they say, or nothing.
import type { ScriptModule, UserFunction } from '#pine/interpreter/ScriptModule.ts'
import { lastPart } from '#pine/interpreter/surveyNames.ts'
import { matchArguments, shapeOfCall, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import type { Expression, FunctionCall } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { GRADIENT_ARGUMENT, type Finding } from './findings.ts'
import { knownNames, OBJECT_NAMESPACES } from './KnownNames.ts'
import { suggestionForExtraArgument } from './suggestions.ts'

/** What the unnamed arguments of a drawing are, in this engine's order. */
const DRAWING_ARGUMENTS = new Map(
  Object.entries({
    'line.new': ['x1', 'y1', 'x2', 'y2', 'color', 'style', 'width', '', 'extend'],
    'box.new': ['left', 'top', 'right', 'bottom', 'border_color', 'bgcolor', 'border_width', 'extend'],
    'label.new': ['x', 'y', 'text', 'color', 'textcolor', 'style', 'size', 'tooltip'],
  }),
)

/** By what an argument is, the name under which a drawing takes it. */
const NAMES_BY_CONSTANT: [RegExp, string][] = [
  [/^xloc\./, 'xloc'],
  [/^yloc\./, 'yloc'],
  [/^extend\./, 'extend'],
  [/^(?:line|label)\.style_/, 'style'],
  [/^size\./, 'size'],
  [/^color\./, 'color'],
]
const COLOR_PARAMETER = /color$/
/** These have a name and no position. */
const LOCATION = /^[xy]loc$/

/** Arguments that only change looks, a settings dialogue, or how many bars are read. */
const HARMLESS_ARGUMENT = new RegExp(
  `^(?:${[
    'editable show_last trackprice join format precision fillgaps minheight maxheight title tooltip display',
    'force_overlay textalign text_formatting text_font_family border_style curved fill_color line_style',
    'group inline confirm active type minval maxval step options',
    'ignore_invalid_symbol ignore_invalid_timeframe calc_bars_count',
  ]
    .join(' ')
    .replaceAll(' ', '|')})$`,
)
/** Whatever else these are given by position is harmless, too. */
const HAS_HARMLESS_POSITIONS = /^(?:input(?:\.\w+)?|fill|table\.\w+)$/
/** A strategy's report names what these drop, and the other ones never work. */
const IS_TOLD_ELSEWHERE = /^(?:strategy|ticker\.(?:renko|kagi|linebreak|pointfigure)$)/

/** Checks the call of a function that the engine finds. `methods` are those of the script and its libraries, by name. */
export function checkArguments(
  call: FunctionCall,
  name: string,
  module: ScriptModule,
  methods: ReadonlySet<string>,
): Finding[] {
  const order = DRAWING_ARGUMENTS.get(name)
  const misplaced = order ? checkOrder(name, call, order) : []
  if (misplaced.length > 0 || IS_TOLD_ELSEWHERE.test(name)) return misplaced
  if (name === 'fill' && isGradient(call)) return [{ code: 'gradientFill', line: call.line, column: call.column }]
  const takers = takersOf(call, name, module, methods)
  return takers.length > 0 ? checkTaken(name, call, takers) : []
}

function isGradient({ args }: FunctionCall): boolean {
  return args.some((arg, index) =>
    arg.name ? GRADIENT_ARGUMENT.test(arg.name) : index === 2 && arg.value.type === 'NumberLiteral',
  )
}

/** Of several arguments out of place, the first is told: with names, the others fall into place too. */
function checkOrder(name: string, { args }: FunctionCall, order: readonly string[]): Finding[] {
  let position = 0
  for (const { name: givenName, value } of args) {
    if (givenName !== undefined) continue
    const parameter = order[position++]
    const meant = parameterOf(value)
    if (!meant || !parameter || parameter === meant.name) continue
    if (meant.name === 'color' && COLOR_PARAMETER.test(parameter)) continue
    // A box has no style, and only naming the argument keeps the style out of another one's place.
    const code =
      order.includes(meant.name) || LOCATION.test(meant.name) ? `${meant.name} = ${meant.text}` : `${parameter} = …`
    const params = { function: name, position: String(position), parameter, code }
    return [{ code: 'argumentPosition', line: value.line, column: value.column, params }]
  }
  return []
}

function parameterOf(value: Expression): { name: string; text: string } | undefined {
  const text = value.type === 'ColorLiteral' ? value.value : dottedNameOf(value)
  const name =
    value.type === 'ColorLiteral' ? 'color' : NAMES_BY_CONSTANT.find(([pattern]) => pattern.test(text ?? ''))?.[1]
  return name && text ? { name, text } : undefined
}

/** "len" stands for "length", and "bars_back" for nothing. */
const LEAST_LIKENESS = 0.5

/** What may answer a call, as the parameters that it has. A method is called on an object, which it takes first. */
interface Taker {
  readonly params: PineBuiltin['params']
  readonly isMethod?: boolean
}

/** The kind of an object isn't known, so each method of that name may answer. */
function takersOf({ callee }: FunctionCall, name: string, module: ScriptModule, methods: ReadonlySet<string>): Taker[] {
  const { builtins } = knownNames()
  const own = module.functions.get(name)
  const builtin = builtins.get(name)
  if (own && !(builtin && name.includes('.'))) return [takerOf(own)]
  if (builtin) return methods.has(name) ? [] : [builtin]
  if (callee.type !== 'MemberExpression') return []
  const { object, property } = callee
  const objectName = dottedNameOf(object) ?? ''
  const type = module.types.get(objectName)
  if (type) return property === 'new' ? [{ params: type.fields.map((field) => field.name) }] : []
  if (module.imports.has(objectName)) return []
  return [
    ...(methods.has(property) ? ownMethods(property, module) : []).map(takerOf),
    ...OBJECT_NAMESPACES.flatMap((namespace) => builtins.get(`${namespace}.${property}`) ?? []),
  ].map(({ params }) => ({ params, isMethod: true }))
}

function ownMethods(name: string, { functions }: ScriptModule): UserFunction[] {
  return [...functions.values()].filter(
    ({ declaration }) => declaration.isMethod && lastPart(declaration.name) === name,
  )
}

function takerOf({ declaration }: UserFunction): Taker {
  return { params: declaration.params.map(({ name }) => name) }
}

/** Finds the arguments that no taker takes. The first without a name stands for those after it. */
function checkTaken(name: string, { callee, args }: FunctionCall, takers: readonly Taker[]): Finding[] {
  const names = args.map((arg) => arg.name)
  // Most calls have nothing but a position for each argument, which needs no matching.
  const isPlain = ({ params, isMethod }: Taker) =>
    typeof params !== 'function' && !params.includes('*') && args.length + (isMethod ? 1 : 0) <= params.length
  if (!names.some(Boolean) && takers.some(isPlain)) return []
  const positions = takers.map(({ params, isMethod }) =>
    isMethod ? matchArguments({ params }, [undefined, ...names]).slice(1) : matchArguments({ params }, names),
  )
  const ignored = args.filter((_, written) => positions.every((taken) => taken[written]! < 0))
  const called = name || (callee.type === 'MemberExpression' ? callee.property : '')
  const [extra] = HAS_HARMLESS_POSITIONS.test(name) ? [] : ignored.filter((arg) => arg.name === undefined)
  const unknown = ignored.filter((arg) => arg.name !== undefined && !HARMLESS_ARGUMENT.test(arg.name))
  return [
    ...(extra ? [extraArgument(called, extra.value, args.indexOf(extra) + 1, args.length)] : []),
    ...unknown.map((arg): Finding => {
      const suggestion =
        closestTo(arg.name!, freeNames(takers[0]!, names, positions[0]!)) ??
        suggestionForExtraArgument(called, args.length, arg.name)
      const params = { function: called, name: arg.name! }
      return { code: 'unknownArgument', line: arg.line, column: arg.column, params, ...(suggestion && { suggestion }) }
    }),
  ]
}

function extraArgument(called: string, { line, column }: Expression, position: number, count: number): Finding {
  const suggestion = suggestionForExtraArgument(called, count)
  const params = { function: called, position: String(position) }
  return { code: 'extraArgument', line, column, params, ...(suggestion && { suggestion }) }
}

/** The parameters that a call could still name. */
function freeNames({ params }: Taker, names: readonly (string | undefined)[], taken: readonly number[]): string[] {
  const listed = typeof params === 'function' ? params(shapeOfCall(names)) : params
  const spellings = listed.filter((parameter) => parameter !== '*').map((parameter) => parameter.split('|')[0]!)
  return spellings.filter((spelling, position) => /^\w/.test(spelling) && !taken.includes(position))
}

/** The name that has most of the letters of the given one, in their order, if it has at least half of them. */
export function closestTo(name: string, candidates: readonly string[]): string | undefined {
  const likenessOf = (candidate: string) => {
    let found = 0
    for (const letter of candidate.toLowerCase()) if (letter === name.toLowerCase()[found]) found++
    return found / Math.max(name.length, candidate.length)
  }
  const closest = candidates.toSorted((a, b) => likenessOf(b) - likenessOf(a))[0]
  return closest && likenessOf(closest) >= LEAST_LIKENESS ? closest : undefined
}
