import {
  BREAK,
  CONTINUE,
  read,
  readNumber,
  Variable,
  type Execute,
  type LoopSignal,
} from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import { MAX_LOOP_ITERATIONS } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { RUN_WARNINGS } from '#pine/reading/findings.ts'
import { elementsOf } from '#pine/runtime/values/PineArray.ts'
import type {
  BreakStatement,
  ContinueStatement,
  ForInStatement,
  ForStatement,
  WhileStatement,
} from '#pine/syntax/PineAst.ts'
import { compileBranch } from './blocks.ts'

type LoopValue = Exclude<ReturnType<Execute>, LoopSignal>
type LoopNode = ForStatement | ForInStatement | WhileStatement

/** Runs the body for the `turn`-th time, counting from 0. It returns `BREAK` when that ends the loop. */
type RunTurn = (turn: number) => ReturnType<Execute>

/** Calls within a body count as steps of their own, so a turn by itself is little work. */
const TURNS_PER_STEP = 16

const LOOP_NAMES: Record<LoopNode['type'], string> = {
  ForStatement: 'for',
  ForInStatement: 'for...in',
  WhileStatement: 'while',
}

/** A `break` or `continue` without a loop in its own function. It ends the caller's loop, or else fails the bar. */
class StraySignal extends PineRuntimeError {
  constructor(
    readonly signal: LoopSignal,
    node: BreakStatement | ContinueStatement,
  ) {
    super(`${signal.description} 不在循环内`, node)
  }
}

export function compileSignal(node: BreakStatement | ContinueStatement, scope: Scope): Execute {
  const signal = node.type === 'BreakStatement' ? BREAK : CONTINUE
  if (scope.isInLoop) return () => signal
  const stray = new StraySignal(signal, node)
  return () => {
    throw stray
  }
}

/**
 * A loop has the value of its last finished turn, which a function that ends with the loop returns.
 *
 * The end is evaluated anew for each turn. Only a negative step counts down: from 10 to 0 is no turn without it.
 */
export function compileFor(node: ForStatement, scope: Scope): Execute {
  const start = scope.compile(node.start)
  const end = scope.compile(node.end)
  const givenStep = node.step && scope.compile(node.step)
  const counter = new Variable()
  const body = compileBody(node, new Map([[node.variable, counter]]), scope)
  const noteTurn = turnCounterOf(node, scope)
  return () => {
    let position = readNumber(start) || 0
    const wantedStep = givenStep ? readNumber(givenStep) : NaN
    const step = Number.isNaN(wantedStep) ? 1 : wantedStep
    if (step === 0) throw new PineRuntimeError('for 循环步长不能为 0', node)
    const isEndFixed = end.isConstant
    let last = readNumber(end) || 0
    // From 0 to the size of an empty list less 1 is no mistake.
    if (step > 0 && last < position - 1) scope.run.events.warnAt(node, RUN_WARNINGS.loopCountsUp, scope.module.path)

    let turn = 0
    let value: LoopValue = null
    while (true) {
      // Entering a `try` for each turn would take a tenth of a short loop's time.
      try {
        for (; step > 0 ? position <= last : position >= last; turn++, position += step) {
          if (turn % TURNS_PER_STEP === 0) noteTurn(turn)
          counter.setKnownNumber(position)
          const result = body()
          if (result === BREAK) return value
          if (result !== CONTINUE) value = result
          if (!isEndFixed) last = readNumber(end) || 0
        }
        return value
      } catch (failure) {
        if (endsLoop(failure)) return value
        turn++
        position += step
        last = readNumber(end) || 0
      }
    }
  }
}

/** The loop walks the elements as they are when it starts. */
export function compileForIn(node: ForInStatement, scope: Scope): Execute {
  const iterable = scope.compile(node.iterable)
  const element = new Variable()
  const index = new Variable()
  const variables = new Map(node.indexVariable === undefined ? [] : [[node.indexVariable, index]])
  const runTurn = compileTurn(node, variables.set(node.variable, element), scope)
  return () => {
    const elements = elementsOf(read(iterable))?.slice()
    if (!elements) scope.run.events.warnAt(node, 'for...in 目标不是数组类型', scope.module.path)
    let value: LoopValue = null
    for (let turn = 0; elements && turn < elements.length; turn++) {
      index.value = turn
      element.value = elements[turn] ?? null
      const result = runTurn(turn)
      if (result === BREAK) break
      if (result !== CONTINUE) value = result
    }
    return value
  }
}

export function compileWhile(node: WhileStatement, scope: Scope): Execute {
  const { script } = scope
  const condition = scope.compile(node.condition)
  const runTurn = compileTurn(node, new Map(), scope)
  return () => {
    let value: LoopValue = null
    for (let turn = 0; script.isTruthy(read(condition)); turn++) {
      const result = runTurn(turn)
      if (result === BREAK) break
      if (result !== CONTINUE) value = result
    }
    return value
  }
}

function compileTurn(node: LoopNode, variables: ReadonlyMap<string, Variable>, scope: Scope): RunTurn {
  const body = compileBody(node, variables, scope)
  const noteTurn = turnCounterOf(node, scope)
  return (turn) => {
    if (turn % TURNS_PER_STEP === 0) noteTurn(turn)
    try {
      return body()
    } catch (failure) {
      return endsLoop(failure) ? BREAK : CONTINUE
    }
  }
}

function compileBody(node: LoopNode, variables: ReadonlyMap<string, Variable>, scope: Scope): Execute {
  return scope.withinLoop(variables, () => compileBranch(node.body, scope))
}

/** Call the function every `TURNS_PER_STEP` turns, which divides the limit of turns. */
function turnCounterOf(node: LoopNode, { run: { budgets } }: Scope): (turn: number) => void {
  return (turn) => {
    if (turn >= MAX_LOOP_ITERATIONS)
      throw new PineRuntimeError(`${LOOP_NAMES[node.type]} 循环超过最大迭代次数 ${MAX_LOOP_ITERATIONS}`, node)
    budgets.checkTimeout(node)
  }
}

/** Tells a `break` from a `continue` in a function that the body called. Any other failure is thrown again. */
function endsLoop(failure: unknown): boolean {
  if (failure instanceof StraySignal) return failure.signal === BREAK
  throw failure
}
