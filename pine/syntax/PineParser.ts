import { MAX_PINE_SCRIPT_LENGTH, MAX_TREE_HEIGHT } from '#pine/limits.ts'
import { parseStatements } from './parseStatement.ts'
import type { DeclarationStatement, PineAst, PineNode } from './PineAst.ts'
import { PineLexer } from './PineLexer.ts'
import { TokenReader, tooDeepError } from './TokenReader.ts'
import { PineSyntaxError } from './tokens.ts'
import { findSyntaxHint } from './syntaxHints.ts'
import { visitChildren } from './walk.ts'

const DEFAULT_VERSION = 5
const TOP = { line: 1, column: 1 }

/** What a script's declaration says of itself in plain literals. */
interface ScriptDeclarationMeta {
  kind: DeclarationStatement['kind']
  title: string
  overlay: boolean
  language: 'pine'
}

/**
 * Turns a script's text into its syntax tree: `PineLexer` makes the tokens, `parseStatement.ts` and
 * `parseExpression.ts` read them. The first syntax error ends the parse with a `PineSyntaxError`.
 * No tree is higher than `MAX_TREE_HEIGHT`, so whoever reads one may do so by recursion.
 */
export class PineParser {
  parse(source: string): PineAst {
    if (source.trim() === '') throw new PineSyntaxError('脚本内容不能为空', TOP)
    if (source.length > MAX_PINE_SCRIPT_LENGTH) {
      throw new PineSyntaxError(`脚本长度超出限制（最大 ${MAX_PINE_SCRIPT_LENGTH} 字符）`, TOP)
    }
    const lexer = new PineLexer(source)
    let reader: TokenReader | undefined
    try {
      reader = new TokenReader(lexer.tokenize())
      const program: PineAst = { type: 'Program', version: readVersion(reader), body: parseStatements(reader), ...TOP }
      const lapses = [...lexer.lapses, ...reader.lapses].sort((a, b) => a.line - b.line || a.column - b.column)
      if (lapses.length > 0) program.lapses = lapses
      checkHeight(program)
      return program
    } catch (failure) {
      if (failure instanceof PineSyntaxError) failure.hint = findSyntaxHint(reader, failure, lexer.lapses)
      throw failure
    }
  }
}

/** Returns nothing for a script with a syntax error. */
export function parseIfValid(source: string): PineAst | undefined {
  try {
    return new PineParser().parse(source)
  } catch (error) {
    if (error instanceof PineSyntaxError) return undefined
    throw error
  }
}

/** Only named arguments of the first declaration count. */
export function readScriptDeclarationMeta(program: PineAst): ScriptDeclarationMeta {
  const declaration = program.body.find((statement) => statement.type === 'DeclarationStatement')
  const kind = declaration?.kind ?? 'indicator'
  const meta: ScriptDeclarationMeta = { kind, title: 'Pine Script', overlay: false, language: 'pine' }
  for (const { name, value } of declaration?.args ?? []) {
    if (name === 'title' && value.type === 'StringLiteral') meta.title = value.value
    if (name === 'overlay' && value.type === 'BooleanLiteral') meta.overlay = value.value
  }
  return meta
}

function readVersion(reader: TokenReader): number {
  reader.skipNewlines()
  const digits = reader.check('VersionComment') && /\d+/.exec(reader.advance().value)
  return digits ? Number(digits[0]) : DEFAULT_VERSION
}

/** A long sum is read by a loop, but its tree is as high as the sum is long. */
function checkHeight(program: PineNode): void {
  let depth = 0
  const enter = (node: PineNode) => {
    if (depth > MAX_TREE_HEIGHT) throw tooDeepError(node)
    depth++
    visitChildren(node, enter)
    depth--
  }
  enter(program)
}
