import type { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import type { Expression, FunctionCall, FunctionDeclaration } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { knownNames } from './KnownNames.ts'
import { argumentOf, argumentsFor } from './requests/scriptTrees.ts'

/** The function in which something stands, or `undefined` for the top level. */
export type Owner = FunctionDeclaration | undefined

interface UserCall {
  readonly call: FunctionCall
  readonly owner: Owner
}

const FIXED_MEMBER = /^(?:syminfo|timeframe|chart)\.|^barstate\.isconfirmed$/
/** These give the same for the same arguments. */
const PURE_FUNCTION = /^(?:na|nz|int|float|bool|string|(?:str|color|math)\.(?!random$|sum$)\w+)$/

/**
 * Tells which expressions have one value throughout a run, as the settings of a script do. A parameter has one when
 * every call gives it one. Ask only when the whole script has been read.
 */
export class FixedValues {
  /** All that the value of each variable depends on. */
  private readonly origins = new Map<Owner, Map<string, (Expression | undefined)[]>>()
  private readonly calls = new Map<FunctionDeclaration, UserCall[]>()
  private readonly answers = new Map<Expression, boolean>()

  constructor(private readonly module: ScriptModule) {}

  /** Notes what a value of the name comes from. `undefined` stands for more than an expression can say. */
  write(name: string, origins: readonly (Expression | undefined)[], owner: Owner): void {
    const names = this.origins.get(owner) ?? new Map<string, (Expression | undefined)[]>()
    this.origins.set(owner, names.set(name, [...(names.get(name) ?? []), ...origins]))
  }

  addCall(declaration: FunctionDeclaration, call: FunctionCall, owner: Owner): void {
    const known = this.calls.get(declaration)
    if (known) known.push({ call, owner })
    else this.calls.set(declaration, [{ call, owner }])
  }

  callsOf(declaration: FunctionDeclaration): readonly UserCall[] {
    return this.calls.get(declaration) ?? []
  }

  /** `price.above(3)` gives the method its object first, and `lib.above(price, 3)` doesn't. */
  argumentsFor(declaration: FunctionDeclaration, call: FunctionCall): (Expression | undefined)[] {
    return argumentsFor(declaration, call, !this.module.functions.has(dottedNameOf(call.callee) ?? ''))
  }

  isFixed(node: Expression, owner: Owner): boolean {
    const known = this.answers.get(node)
    if (known !== undefined) return known
    // A value that comes from itself, as a counter's does, changes.
    this.answers.set(node, false)
    const isFixed = this.judge(node, owner)
    this.answers.set(node, isFixed)
    return isFixed
  }

  private judge(node: Expression, owner: Owner): boolean {
    const areFixed = (...parts: Expression[]) => parts.every((part) => this.isFixed(part, owner))
    switch (node.type) {
      case 'NumberLiteral':
      case 'StringLiteral':
      case 'BooleanLiteral':
      case 'ColorLiteral':
      case 'NaLiteral':
        return true
      case 'ParenExpression':
        return areFixed(node.expression)
      case 'UnaryExpression':
        return areFixed(node.operand)
      case 'BinaryExpression':
      case 'ComparisonExpression':
      case 'LogicalExpression':
        return areFixed(node.left, node.right)
      case 'ConditionalExpression':
        return areFixed(node.condition, node.consequent, node.alternate)
      case 'ArrayExpression':
        return areFixed(...node.elements)
      case 'Identifier':
        return this.isFixedName(node.name, owner)
      case 'MemberExpression': {
        const name = dottedNameOf(node) ?? ''
        // A bar's last execution is always confirmed, so nothing is missed in the end.
        return FIXED_MEMBER.test(name) || knownNames().builtins.get(name)?.value !== undefined || this.isEnum(node)
      }
      case 'FunctionCall': {
        const name = dottedNameOf(node.callee) ?? ''
        if (name.startsWith('input.')) return name !== 'input.source'
        const defval = name === 'input' && argumentOf(node, 'defval', 0)
        if (defval) return areFixed(defval)
        return PURE_FUNCTION.test(name) && areFixed(...node.args.map(({ value }) => value))
      }
      default:
        return false
    }
  }

  private isFixedName(name: string, owner: Owner): boolean {
    const position = owner?.params.findIndex((parameter) => parameter.name === name) ?? -1
    const own = this.origins.get(owner)
    if (owner && position >= 0) return !own?.has(name) && this.isFixedParameter(owner, position)
    const scope = own?.has(name) ? owner : undefined
    const origins = this.origins.get(scope)?.get(name)
    return origins?.every((origin) => origin !== undefined && this.isFixed(origin, scope)) ?? false
  }

  private isFixedParameter(declaration: FunctionDeclaration, position: number): boolean {
    return this.callsOf(declaration).every(({ call, owner }) => {
      const argument = this.argumentsFor(declaration, call)[position]
      return argument === undefined || this.isFixed(argument, owner)
    })
  }

  private isEnum({ object }: Extract<Expression, { type: 'MemberExpression' }>): boolean {
    return this.module.enums.has(dottedNameOf(object) ?? '')
  }
}
