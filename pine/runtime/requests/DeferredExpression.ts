import type { PineArgument, PineValue } from '#pine/runtime/values/PineValue.ts'
import type { Expression, FunctionDeclaration } from '#pine/syntax/PineAst.ts'

/**
 * What the names in a piece of script stood for at the place where it was written. Every definition and function
 * brings its own, so a parameter `src` that was given the script's `src` is no circle. A name without an entry is a
 * built-in one, or is unknown.
 */
export interface CapturedNames {
  readonly bindings: ReadonlyMap<string, ExpressionBinding>
  /** By the name under which they are called, such as "f" or "lib.f". A recursive function contains itself. */
  readonly functions: ReadonlyMap<string, CapturedFunction>
}

/** How a variable got its value, so that it can be worked out again on other bars. */
export type ExpressionBinding =
  | ({
      readonly kind: 'expression'
      readonly expr: Expression
      /** A `var`, which keeps the value of the first bar. */
      readonly isPersistent?: boolean
    } & CapturedNames)
  /** `value` follows the variable: read it during the call that was handed the expression. */
  | { readonly kind: 'value'; readonly value: PineValue }
  /** The variable is defined by its own earlier values, as in `x := nz(x[1]) + 1`. */
  | { readonly kind: 'circular' }

/** The names are those that the body and the default values take from outside the function. */
export interface CapturedFunction extends CapturedNames {
  readonly declaration: FunctionDeclaration
}

/**
 * An argument that a built-in function receives unevaluated. A call site is handed the very same record for as long
 * as the captured values stay the same, so comparing it with the last one is enough to reuse a result.
 */
export interface DeferredExpression extends CapturedNames {
  readonly kind: 'deferred_expression'
  readonly expr: Expression
  /** The expression as text, where it is simple enough. */
  readonly serialized: string | undefined
  /** Within a run, equal keys mean the same expression with the same captured values. */
  readonly cacheKey: string
  /** The log says already that it, or the list that it stands in, has a value that can't be worked out. */
  readonly isDoubtful: boolean
  /** The elements of a tuple that is doubtful or captures values, so that no value of it costs the others anything. */
  readonly elements?: readonly DeferredExpression[]
  /** The value on the chart's own bar, for an expression that can't be worked out on others as it is written. */
  readonly readOnChart?: () => PineValue
}

export function isDeferredExpression(value: PineArgument): value is DeferredExpression {
  return typeof value === 'object' && value !== null && 'cacheKey' in value
}
