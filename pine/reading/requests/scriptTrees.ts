// What the checks before a run share: the syntax trees of a script and its libraries, and how calls are read.
import { LruMap } from '#packages/core/records/LruMap.ts'
import { lastPart } from '#pine/interpreter/surveyNames.ts'
import { knownNames } from '#pine/reading/KnownNames.ts'
import { stripLibraryExportSyntax } from '#pine/runtime/libraries.ts'
import type { Expression, FunctionCall, FunctionDeclaration, PineAst } from '#pine/syntax/PineAst.ts'
import { PineParser } from '#pine/syntax/PineParser.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'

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

/**
 * For each parameter, what the call gives it: its named argument, the next unnamed one, or its default. A method that is
 * called on an object takes that first.
 */
export function argumentsFor(
  { params, isMethod }: FunctionDeclaration,
  { callee, args }: FunctionCall,
  isCalledOnObject: boolean,
): (Expression | undefined)[] {
  const unnamed = args.flatMap((arg) => (arg.name ? [] : [arg.value]))
  if (isMethod && isCalledOnObject && callee.type === 'MemberExpression') unnamed.unshift(callee.object)
  return params.map(
    ({ name, defaultValue }) => args.find((arg) => arg.name === name)?.value ?? unnamed.shift() ?? defaultValue,
  )
}

/** The user functions of a script and its libraries. */
export class FunctionIndex {
  private readonly byName = new Map<string, FunctionDeclaration[]>()
  private readonly aliases = new Set<string>()

  constructor(programs: readonly PineAst[]) {
    const add = (name: string, node: FunctionDeclaration) =>
      this.byName.set(name, [...(this.byName.get(name) ?? []), node])
    for (const node of programs.flatMap(({ body }) => body)) {
      if (node.type === 'ImportStatement') this.aliases.add(node.alias)
      if (node.type !== 'FunctionDeclaration') continue
      add(node.name, node)
      const method = lastPart(node.name)
      // Most objects with a method such as `get` are arrays.
      if (method !== node.name && !knownNames().methods.has(method)) add(method, node)
    }
  }

  /** A call through a library's alias finds the function by its own name, as does a method called on an object. */
  find(dottedName: string): readonly FunctionDeclaration[] {
    return this.byName.get(dottedName) ?? this.byName.get(lastPart(dottedName)) ?? []
  }

  argumentsFor(declaration: FunctionDeclaration, call: FunctionCall): (Expression | undefined)[] {
    const name = dottedNameOf(call.callee) ?? ''
    return argumentsFor(declaration, call, !this.byName.has(name) && !this.aliases.has(name.split('.', 1)[0]!))
  }
}
