import { clamp } from '#packages/core/math/clamp.ts'
import { Decimal } from '#packages/core/math/Decimal.ts'
import type { Expression } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { argumentOf, findInputCalls, type InputCall, type ScriptInputs } from './findInputCalls.ts'

/** A suggested range has about this many steps, so that two inputs are swept in seconds. */
const SUGGESTED_STEPS = 10
const ROUND_MULTIPLES = [1, 2, 5, 10]

/** By the title of the input. A switch is 0 or 1, and a choice of texts is its index, as a run takes them. */
export type ParamValues = Record<string, number>

interface ParamOption {
  label: string
  value: number
  /** The option as Pine code. */
  literal: string
}

interface TitledRow {
  title: string
  /** How many inputs have this title, where they are several. A run gives all of them the same value. */
  inputCount?: number
}

export interface NumericParamRow extends TitledRow {
  min: number
  max: number
  step: number
  isWhole: boolean
  /** The script's own bounds. A run moves a value outside them onto the bound. */
  minval: number
  maxval: number
  options?: undefined
}

interface OptionParamRow extends TitledRow {
  options: ParamOption[]
  /** The script's own choice. Undefined if it is none of the options. */
  defaultValue: number | undefined
}

/** An input that can be swept, with the values to try. */
export type ParamRow = NumericParamRow | OptionParamRow

const SWITCH_OPTIONS: ParamOption[] = [
  { label: 'false', value: 0, literal: 'false' },
  { label: 'true', value: 1, literal: 'true' },
]

/**
 * The script's inputs of whole numbers, decimals, switches and choices, each number with a suggested range.
 * Returns nothing when the script can't be parsed.
 */
export function readParamRows(source: string): ParamRow[] | undefined {
  const inputs = findInputCalls(source)
  if (!inputs) return undefined
  const rowByTitle = new Map<string, ParamRow | undefined>()
  for (const call of inputs.calls) {
    const row = rowOf(call, inputs)
    const known = rowByTitle.get(call.title)
    // Inputs of one title get one value in a run. Where they differ in kind, no value would suit them all.
    if (!rowByTitle.has(call.title)) rowByTitle.set(call.title, row)
    else if (kindOf(row) !== kindOf(known)) rowByTitle.set(call.title, undefined)
    else if (known) {
      known.inputCount = (known.inputCount ?? 1) + 1
      if (known.options && known.defaultValue !== (row as OptionParamRow).defaultValue) known.defaultValue = undefined
    }
  }
  return [...rowByTitle.values()].filter((row) => row !== undefined)
}

export function formatParamValue(rows: readonly ParamRow[], title: string, value: number | undefined): string {
  if (value === undefined) return ''
  const row = rows.find((candidate) => candidate.title === title)
  if (row?.options) return row.options.find((option) => option.value === value)?.label ?? ''
  const decimals = Math.max(...[value, row?.min ?? 0, row?.step ?? 0].map((each) => new Decimal(each).decimalPlaces()))
  return new Decimal(value).toFixed(decimals).replace('-', '−')
}

function kindOf(row: ParamRow | undefined): string {
  return JSON.stringify(row ? (row.options ?? row.isWhole) : null)
}

function rowOf(call: InputCall, inputs: ScriptInputs): ParamRow | undefined {
  const { functionName, title, defval } = call
  const value = inputs.constantOf(defval?.value)
  const kind = functionName === 'input' ? typeof value : functionName.slice('input.'.length)
  const withOptions = (options: ParamOption[]) => {
    const own = kind === 'enum' ? defval && dottedNameOf(defval.value) : literalOf(value)
    const defaultValue = options.find(({ literal }) => literal === own)?.value
    return options.length > 1 ? { title, options, defaultValue } : undefined
  }
  switch (kind) {
    case 'bool':
    case 'boolean':
      return withOptions(SWITCH_OPTIONS)
    case 'string':
      return withOptions(textOptions(call, inputs))
    case 'enum':
      return withOptions(enumOptions(call, inputs))
    case 'int':
    case 'float':
    case 'number':
      if (typeof value !== 'number' || !Number.isFinite(value)) return undefined
      return withOptions(numberOptions(call, inputs)) ?? numericRow(call, inputs, value)
    default:
      return undefined
  }
}

function literalOf(value: unknown): string | undefined {
  return typeof value === 'number' ? new Decimal(value).toFixed() : JSON.stringify(value)
}

function listedOptions({ node }: InputCall): Expression[] | undefined {
  const list = argumentOf(node, 'options', 2)?.value
  return list?.type === 'ArrayExpression' ? list.elements : undefined
}

function textOptions(call: InputCall, { constantOf }: ScriptInputs): ParamOption[] {
  const texts = listedOptions(call)?.map(constantOf) ?? []
  if (!texts.every((text) => typeof text === 'string')) return []
  return texts.map((label, value) => ({ label, value, literal: literalOf(label)! }))
}

function numberOptions(call: InputCall, { constantOf }: ScriptInputs): ParamOption[] {
  const numbers = listedOptions(call)?.map(constantOf) ?? []
  if (!numbers.every((value) => typeof value === 'number')) return []
  return numbers.map((value) => ({ label: String(value), value, literal: literalOf(value)! }))
}

function enumOptions(call: InputCall, { program }: ScriptInputs): ParamOption[] {
  const enumName = call.defval && dottedNameOf(call.defval.value)?.split('.')[0]
  const declaration = program.body
    .filter((node) => node.type === 'EnumDeclaration')
    .find(({ name }) => name === enumName)
  const members = (declaration?.members ?? []).map((member, index) => ({
    label: declaration?.memberTitles?.[index] ?? member,
    literal: `${enumName}.${member}`,
  }))
  const listed = new Set(listedOptions(call)?.map(dottedNameOf) ?? members.map(({ literal }) => literal))
  return [...listed]
    .flatMap((name) => members.filter(({ literal }) => literal === name))
    .map((member, value) => ({ ...member, value }))
}

/** Suggests from half the default to twice the default, on a grid that has the default itself on it. */
function numericRow({ functionName, title, node }: InputCall, inputs: ScriptInputs, defval: number): NumericParamRow {
  const [minval = -Infinity, maxval = Infinity, ownStep = 0] = ['minval', 'maxval', 'step'].map((name, index) => {
    const value = inputs.constantOf(argumentOf(node, name, 2 + index)?.value)
    return typeof value === 'number' ? value : undefined
  })
  const isWhole = functionName === 'input.int'
  const center = clamp(isWhole ? Math.floor(defval) : defval, minval, maxval)
  const countsInOnes = functionName !== 'input.float' && Number.isInteger(center)
  const unit = ownStep > 0 ? ownStep : countsInOnes ? 1 : 10 ** (Math.floor(Math.log10(Math.abs(center) || 1)) - 1)
  const ends = center === 0 ? [0, unit * SUGGESTED_STEPS] : [center / 2, center * 2]
  const low = Math.max(Math.min(...ends), minval)
  const high = Math.min(Math.max(...ends), maxval)
  const step = roundStep(unit, (high - low) / SUGGESTED_STEPS)
  const towards = (end: number) => Decimal.sub(end, center).div(step).trunc().mul(step).add(center).toNumber()
  return { title, min: towards(low), max: towards(high), step: step.toNumber(), isWhole, minval, maxval }
}

/** The smallest of 1, 2, 5, 10, 20… times the unit that reaches the wanted step. */
function roundStep(unit: number, wanted: number): Decimal {
  const ratio = Math.max(1, wanted / unit)
  const magnitude = 10 ** Math.floor(Math.log10(ratio))
  const multiple = ROUND_MULTIPLES.find((each) => each * magnitude >= ratio) ?? 1
  // A power of ten such as 10 ** -5 comes with a float's noise in its last digits.
  return new Decimal(unit).toSignificantDigits(12).mul(multiple * magnitude)
}
