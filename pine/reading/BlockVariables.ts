import type { SourcePosition } from '#pine/syntax/PineAst.ts'
import type { Finding } from './findings.ts'

/** One name as a block declares it. */
interface DeclaredVariable {
  readonly block: Block
  readonly isPersistent: boolean
  isRead: boolean
  /** Declarations in inner blocks that change this variable, and that don't matter until it is read. */
  unread: Finding[]
}

interface Block {
  readonly outer: Block | undefined
  readonly variables: Map<string, DeclaredVariable>
}

/**
 * The variables by the blocks that declare them, as the script reads. To the engine blocks open no scope, so a
 * declaration in one changes the variable of that name around it. Whoever reads that one later is told.
 */
export class BlockVariables {
  private block: Block = { outer: undefined, variables: new Map() }

  constructor(private readonly report: (finding: Finding) => void) {}

  has(name: string): boolean {
    return this.find(name) !== undefined
  }

  within(visitBlock: () => void): void {
    const { block } = this
    this.block = { outer: block, variables: new Map() }
    visitBlock()
    this.block = block
  }

  /** A function's names have nothing to do with those around it. */
  withinFunction(visitBody: () => void): void {
    const { block } = this
    this.block = { outer: undefined, variables: new Map() }
    visitBody()
    this.block = block
  }

  /** Parameters and the variables of a loop's header have no position, since they change nothing. */
  declare(name: string, position?: SourcePosition, isPersistent = false): void {
    const known = this.find(name)
    if (known?.block === this.block) {
      known.unread = []
      return
    }
    if (known && position) {
      const finding: Finding = { code: 'changesOuter', line: position.line, column: position.column, params: { name } }
      // What a persistent variable holds at the end of a bar is read by the whole next one.
      if (known.isPersistent && known.isRead) this.report(finding)
      else known.unread.push(finding)
    }
    this.block.variables.set(name, { block: this.block, isPersistent, isRead: false, unread: [] })
  }

  /** Notes that a new value takes the place of the old one. */
  overwrite(name: string): void {
    const variable = this.find(name)
    if (variable?.block === this.block) variable.unread = []
  }

  /** Returns whether a block around this place has declared the name. */
  read(name: string): boolean {
    const variable = this.find(name)
    if (!variable) return false
    variable.isRead = true
    for (const finding of variable.unread) this.report(finding)
    variable.unread = []
    return true
  }

  private find(name: string): DeclaredVariable | undefined {
    for (let block: Block | undefined = this.block; block; block = block.outer) {
      const variable = block.variables.get(name)
      if (variable) return variable
    }
    return undefined
  }
}
