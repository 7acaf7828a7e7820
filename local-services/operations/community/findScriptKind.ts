import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { PineParser, readScriptDeclarationMeta } from '#pine/syntax/PineParser.ts'

/** Null for code with syntax errors. The code is parsed, and never run. */
export function findScriptKind(code: string): { kind: ScriptKind | null } {
  try {
    const { kind } = readScriptDeclarationMeta(new PineParser().parse(code))
    return { kind: kind === 'strategy' ? kind : 'indicator' }
  } catch {
    return { kind: null }
  }
}
