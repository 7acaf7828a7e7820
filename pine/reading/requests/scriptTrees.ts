// What the checks before a run share: the syntax trees of a script and its libraries, and how calls are read.
import { LruMap } from '#packages/core/records/LruMap.ts'
import { stripLibraryExportSyntax } from '#pine/runtime/libraries.ts'
import type { Expression, FunctionCall, FunctionDeclaration, PineAst } from '#pine/syntax/PineAst.ts'
import { PineParser } from '#pine/syntax/PineParser.ts'

const trees = new LruMap<string, PineAst>(32)

/** Throws the parser's error. */
export function treeOf(source: string): PineAst {
  const tree = trees.get(source) ?? new PineParser().parse(source)
  trees.set(source, tree)
  return tree
}

/** A library that doesn't parse is left out, as the engine leaves it out. */
export function libraryTreesOf(sources: readonly string[]): PineAst[] {
  return sources.flatMap((source) => {
    try {
      return treeOf(stripLibraryExportSyntax(source))
    } catch {
      return []
    }
  })
}

export function mayRequestBars(sources: readonly string[]): boolean {
  return sources.some((source) => source.includes('security'))
}

/** The argument of that name, or else the one at that position among the unnamed. */
export function argumentOf({ args }: FunctionCall, name: string, position: number): Expression | undefined {
  return (args.find((arg) => arg.name === name) ?? args.filter((arg) => !arg.name)[position])?.value
}

/** For each parameter, what the call gives it: its named argument, the next unnamed one, or its default. */
export function argumentsFor({ params }: FunctionDeclaration, { args }: FunctionCall): (Expression | undefined)[] {
  const unnamed = args.filter((arg) => !arg.name)
  return params.map(
    ({ name, defaultValue }) => (args.find((arg) => arg.name === name) ?? unnamed.shift())?.value ?? defaultValue,
  )
}

/** The user functions of a script and its libraries. */
export class FunctionIndex {
  private readonly byName = new Map<string, FunctionDeclaration[]>()

  constructor(programs: readonly PineAst[]) {
    for (const node of programs.flatMap(({ body }) => body)) {
      if (node.type === 'FunctionDeclaration') this.byName.set(node.name, [...(this.byName.get(node.name) ?? []), node])
    }
  }

  /** A call through a library's alias finds the function by its own name. */
  find(dottedName: string): readonly FunctionDeclaration[] {
    return this.byName.get(dottedName) ?? this.byName.get(dottedName.split('.').at(-1)!) ?? []
  }
}
