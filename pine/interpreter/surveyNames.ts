// What must be known about names before the first bar. A function's body is only turned into functions when it is
// first called, which is too late to start recording the history of a variable that it reads.
import type { FunctionCall, FunctionDeclaration, PineNode, Program } from '#pine/syntax/PineAst.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'

/** What one script or library says of names. */
export interface ProgramSurvey {
  /** Names that any statement declares or assigns, dotted ones included. */
  readonly writtenNames: ReadonlySet<string>
  /** Names without a dot that an assignment such as `x := 1` writes. */
  readonly assignedNames: ReadonlySet<string>
  /** The line on which each name is first declared outside the functions. */
  readonly declarationLines: ReadonlyMap<string, number>
  /** Names outside the functions that only blocks declare, so that they keep an old value while their block doesn't run. */
  readonly blockNames: ReadonlySet<string>
  /** Names that are read with an offset. Scopes are not told apart. */
  readonly indexedNames: ReadonlySet<string>
  /** Names such as `ta.obv` that are read without being called. */
  readonly indicatorNames: ReadonlySet<string>
  readonly functions: readonly FunctionDeclaration[]
  readonly calls: readonly FunctionCall[]
}

interface FunctionSurvey {
  readonly declaredNames: ReadonlySet<string>
  readonly writtenNames: ReadonlySet<string>
  readonly nodeCount: number
}

const functionSurveys = new WeakMap<FunctionDeclaration, FunctionSurvey>()

const programSurveys = new WeakMap<Program, ProgramSurvey>()

export function surveyProgram(program: Program): ProgramSurvey {
  const known = programSurveys.get(program)
  if (known) return known
  const indexedNames = new Set<string>()
  const indicatorNames = new Set<string>()
  /** The walk visits it right after its call. */
  let lastCallee: PineNode | undefined
  const writtenNames = new Set<string>()
  const assignedNames = new Set<string>()
  const declarationLines = new Map<string, number>()
  const blockNames = new Set<string>()
  const functions: FunctionDeclaration[] = []
  const calls: FunctionCall[] = []
  const visit = (node: PineNode) => {
    for (const name of namesWrittenBy(node)) writtenNames.add(name)
    if (node.type === 'FunctionCall') {
      calls.push(node)
      lastCallee = node.callee
    } else if (node.type === 'MemberExpression' && node !== lastCallee) {
      const { object, property } = node
      if (object.type === 'Identifier' && object.name === 'ta') indicatorNames.add(`ta.${property}`)
    }
    if (node.type === 'Assignment') assignedNames.add(node.name)
    if (node.type !== 'IndexExpression') return
    const name = dottedNameOf(node.object) ?? ''
    // Of `lib.N` the library knows only the last part.
    indexedNames.add(name).add(lastPart(name))
  }
  walk(program, (node) => {
    for (const name of namesDeclaredBy(node)) {
      if (!declarationLines.has(name)) declarationLines.set(name, node.line)
      blockNames.add(name)
    }
    if (node.type === 'FunctionDeclaration') functions.push(node)
    else visit(node)
    return node.type !== 'FunctionDeclaration'
  })
  for (const statement of program.body) for (const name of namesDeclaredBy(statement)) blockNames.delete(name)
  for (const declaration of functions) walk(declaration, visit)
  const survey = {
    writtenNames,
    assignedNames,
    declarationLines,
    blockNames,
    indexedNames,
    indicatorNames,
    functions,
    calls,
  }
  programSurveys.set(program, survey)
  return survey
}

/** The names of all variables whose earlier values may be read: with an offset, or by a function that they are given to. */
export function findHistoryNames(surveys: readonly ProgramSurvey[]): ReadonlySet<string> {
  const historyNames = new Set(surveys.flatMap(({ indexedNames }) => [...indexedNames]))
  const functions = surveys.flatMap((survey) => survey.functions)
  const calls = surveys.flatMap((survey) => survey.calls)
  addArgumentsWithHistory(historyNames, calls, functions)
  return historyNames
}

export function surveyFunction(declaration: FunctionDeclaration): FunctionSurvey {
  const known = functionSurveys.get(declaration)
  if (known) return known
  const survey = { declaredNames: new Set<string>(), writtenNames: new Set<string>(), nodeCount: 0 }
  walk(declaration, (node) => {
    survey.nodeCount++
    for (const name of namesDeclaredBy(node)) survey.declaredNames.add(name)
    for (const name of namesWrittenBy(node)) survey.writtenNames.add(name)
  })
  functionSurveys.set(declaration, survey)
  return survey
}

/** Most nodes name nothing, and share this list. */
const NO_NAMES: readonly string[] = []

export function namesDeclaredBy(node: PineNode): readonly string[] {
  if (node.type === 'VariableDeclaration') return node.destructuredNames ?? [node.name]
  if (node.type === 'SwitchStatement' && node.assignTo !== undefined) return node.destructuredNames ?? [node.assignTo]
  return NO_NAMES
}

function namesWrittenBy(node: PineNode): readonly string[] {
  if (node.type === 'Assignment') return [node.name]
  if (node.type === 'MemberAssignment') return [[node.object, ...(node.chain ?? []), node.property].join('.')]
  return namesDeclaredBy(node)
}

/** A parameter reads the history of the variable that it was given, and may hand that on to a further function. */
function addArgumentsWithHistory(
  historyNames: Set<string>,
  calls: readonly FunctionCall[],
  functions: readonly FunctionDeclaration[],
): void {
  let knownCount = 0
  while (historyNames.size > knownCount) {
    knownCount = historyNames.size
    const lookingBack = functions.filter(({ params }) => params.some(({ name }) => historyNames.has(name)))
    const functionNames = new Set(lookingBack.map(({ name }) => lastPart(name)))
    for (const { callee, args } of calls) {
      if (!functionNames.has(lastPart(dottedNameOf(callee) ?? ''))) continue
      for (const { value } of args) historyNames.add(dottedNameOf(value) ?? '')
    }
  }
}

/** A function goes by several names, with the type of a method or the alias of a library in front. */
export function lastPart(dottedName: string): string {
  return dottedName.slice(dottedName.lastIndexOf('.') + 1)
}
