import type { SourcePosition } from './syntax/PineAst.ts'

/** A script's own failure, such as an exceeded limit. It ends the statements of the bar on which it is thrown. */
export class PineRuntimeError extends Error {
  override readonly name = 'PineRuntimeError'
  readonly line: number | undefined
  readonly column: number | undefined

  constructor(message: string, position?: SourcePosition) {
    super(message)
    this.line = position?.line
    this.column = position?.column
  }
}
