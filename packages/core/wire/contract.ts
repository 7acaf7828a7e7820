// Checks for the fields of a service's reply. Each returns the value with its type, or throws a `ContractError`.

/** A reply that breaks its format. The message names the field and the rule. */
export class ContractError extends Error {
  override readonly name = 'ContractError'
}

export function demand(holds: unknown, message: string): asserts holds {
  if (!holds) throw new ContractError(message)
}

export function demandObject(value: unknown, label: string): Record<string, unknown> {
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value as Record<string, unknown>
  throw new ContractError(`${label} must be an object`)
}

export function demandWhole(value: unknown, label: string, min = 0): number {
  if (isWhole(value, min)) return value
  throw new ContractError(`${label} must be an integer of at least ${min}`)
}

export function demandOneOf<Choice extends string>(value: unknown, choices: readonly Choice[], label: string): Choice {
  if (choices.includes(value as Choice)) return value as Choice
  throw new ContractError(`${label} is invalid`)
}

export function isWhole(value: unknown, min = 0): value is number {
  return Number.isSafeInteger(value) && (value as number) >= min
}
