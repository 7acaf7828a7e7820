import type { PineInputDeclaration } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineArgument, PineEnum, PineEnumMember } from '#pine/runtime/values/PineValue.ts'

/** The settings that a script declares, and the values that the caller chose for them. Both go by title. */
export class RunInputs {
  readonly declarations = new Map<string, PineInputDeclaration>()

  constructor(
    private readonly overrides: ReadonlyMap<string, number | string> | undefined,
    private readonly enums: ReadonlyMap<string, PineEnum>,
  ) {}

  /** The first declaration of a title stays. */
  addInputDeclaration(declaration: PineInputDeclaration): void {
    if (!this.declarations.has(declaration.title)) this.declarations.set(declaration.title, declaration)
  }

  getInputValue(title: string, fallback: number): number {
    const override = this.overrides?.get(title)
    return typeof override === 'number' ? override : fallback
  }

  getInputText(title: string, fallback: string): string {
    const override = this.overrides?.get(title)
    return typeof override === 'string' ? override : fallback
  }

  /** All members of the enum that the value is a member of. */
  getEnumMembers(value: PineArgument): PineEnumMember[] | undefined {
    const dot = typeof value === 'string' ? value.lastIndexOf('.') : -1
    if (typeof value !== 'string' || dot < 1) return undefined
    const members = this.enums.get(value.slice(0, dot))?.members
    return members?.has(value.slice(dot + 1)) ? [...members.values()] : undefined
  }
}
