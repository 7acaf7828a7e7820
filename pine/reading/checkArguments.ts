// Arguments that a call gives and that do something else than they say, or nothing.
import { matchArguments, shapeOfCall, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import type { Expression, FunctionCall } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import type { Finding } from './findings.ts'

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

export function checkArguments(
  name: string,
  call: FunctionCall,
  builtins: ReadonlyMap<string, PineBuiltin>,
): Finding[] {
  const order = DRAWING_ARGUMENTS.get(name)
  if (order) return checkOrder(name, call, order)
  // Elsewhere a dropped argument changes looks at most, or is told by the strategy's report.
  const isCalculation = /^(?:ta|math)\./.test(name) || builtins.has(`ta.${name}`) || builtins.has(`math.${name}`)
  const builtin = isCalculation ? builtins.get(name) : undefined
  return builtin ? checkNames(name, call, builtin) : []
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

function checkNames(name: string, { args }: FunctionCall, builtin: PineBuiltin): Finding[] {
  if (args.every((arg) => arg.name === undefined)) return []
  const names = args.map((arg) => arg.name)
  const positions = matchArguments(builtin, names)
  const listed = typeof builtin.params === 'function' ? builtin.params(shapeOfCall(names)) : builtin.params
  const spellings = listed.map((parameter) => parameter.split('|'))
  return args.flatMap((arg) => {
    if (!arg.name || spellings.some((spelling) => spelling.includes(arg.name!))) return []
    const free = spellings.filter((spelling, position) => spelling[0] && !positions.includes(position))
    const suggestion = closestTo(
      arg.name,
      free.map((spelling) => spelling[0]!),
    )
    return [
      {
        code: 'unknownArgument',
        line: arg.line,
        column: arg.column,
        params: { function: name, name: arg.name },
        ...(suggestion && { suggestion }),
      },
    ]
  })
}

/** The name that has most of the letters of the given one, in their order. */
function closestTo(name: string, candidates: readonly string[]): string | undefined {
  const matched = (candidate: string) => {
    let found = 0
    for (const letter of candidate.toLowerCase()) if (letter === name.toLowerCase()[found]) found++
    return found / Math.max(name.length, candidate.length)
  }
  return candidates.toSorted((a, b) => matched(b) - matched(a))[0]
}
