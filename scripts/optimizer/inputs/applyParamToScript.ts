import { Decimal } from '#packages/core/math/Decimal.ts'
import type { Argument, FunctionCall, SourcePosition } from '#pine/syntax/PineAst.ts'
import { PineLexer } from '#pine/syntax/PineLexer.ts'
import type { PineToken } from '#pine/syntax/tokens.ts'
import { findInputCalls } from './findInputCalls.ts'
import type { ParamRow, ParamValues } from './paramRows.ts'

interface LocatedToken extends PineToken {
  startOffset: number
  endOffset: number
}

/** Returns the source with the value as the default of the input, or unchanged when it has no such input. */
export function applyParamToScript(source: string, title: string, value: number, literal?: string): string {
  return replaceDefault(source, title, value, literal) ?? source
}

/** Writes each value of a combination into the source, and names the inputs that could not take theirs. */
export function applyParamsToScript(source: string, params: ParamValues, rows: readonly ParamRow[]) {
  const unwritten: string[] = []
  for (const [title, value] of Object.entries(params)) {
    const row = rows.find((candidate) => candidate.title === title)
    const literal = row?.options?.find((option) => option.value === value)?.literal
    const written = replaceDefault(source, title, value, literal)
    if (written === undefined) unwritten.push(title)
    else source = written
  }
  return { source, unwritten }
}

/** The same for two sources that differ only in the defaults of these inputs. */
export function withoutDefaults(source: string, rows: readonly ParamRow[]): string {
  return applyParamsToScript(source, Object.fromEntries(rows.map(({ title }) => [title, 0])), []).source
}

/** A run hands a chosen value to every input of its title, so each of them gets the new default. */
function replaceDefault(source: string, title: string, value: number, literal?: string): string | undefined {
  const inputs = findInputCalls(source)
  const calls = inputs?.calls.filter((call) => call.title === title) ?? []
  if (!inputs || calls.length === 0) return undefined
  const tokens = locateTokens(source)
  // From the last call to the first, so that the offsets of those still to come stay true.
  for (const { functionName, node, defval } of calls.reverse()) {
    if (!defval) return undefined
    const isSwitch = functionName === 'input.bool' || typeof inputs.constantOf(defval.value) === 'boolean'
    const text = literal ?? (isSwitch ? String(value > 0) : new Decimal(value).toFixed())
    const own = valueTokensOf(defval, node, tokens)
    source = source.slice(0, own[0]!.startOffset) + text + source.slice(own.at(-1)!.endOffset)
  }
  return source
}

function locateTokens(source: string): LocatedToken[] {
  const tokens: LocatedToken[] = []
  new PineLexer(source, (token, startOffset, endOffset) => tokens.push({ ...token, startOffset, endOffset })).tokenize()
  return tokens
}

/** The tree knows where an argument begins but not where it ends, so its tokens are those before the next one. */
function valueTokensOf(argument: Argument, call: FunctionCall, tokens: LocatedToken[]): LocatedToken[] {
  const closingParenthesis = { line: call.end.line, column: call.end.column - 1 }
  const next = call.args[call.args.indexOf(argument) + 1] ?? closingParenthesis
  const own = tokens.filter((token) => !isBefore(token, argument) && isBefore(token, next))
  if (own.at(-1)!.type === 'Comma') own.pop()
  return argument.name ? own.slice(2) : own
}

function isBefore(a: SourcePosition, b: SourcePosition): boolean {
  return a.line < b.line || (a.line === b.line && a.column < b.column)
}
