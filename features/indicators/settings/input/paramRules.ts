// How the input tab reads what is typed, and what it offers.
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, type IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { PRICE_SOURCES } from '#packages/core/indicators/priceSources.ts'

const PERIOD_SUGGESTIONS = [5, 10, 20, 30, 60, 90, 120, 144, 200, 250, 500]
const DECIMAL_NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
/** An identifier, so that it can be neither empty nor a key such as `__proto__`. */
const PARAM_KEY = /^[a-z][a-z0-9_]{0,39}$/i

/** Reads a decimal number, also in full-width digits or with a decimal comma. Any other text gives undefined. */
export function readNumber(text: string): number | undefined {
  // "1,000" has a separator of thousands, and must not pass as 1.
  const plain = text
    .normalize('NFKC')
    .trim()
    .replace('−', '-')
    .replace(/。|,(?!\d{3}$)/, '.')
  const value = DECIMAL_NUMBER.test(plain) ? Number(plain) : NaN
  return Number.isFinite(value) ? value : undefined
}

export function readNumberList(text: string): number[] {
  return text.split(/[,，]/).flatMap((part) => readNumber(part) ?? [])
}

/** Returns the period that the add button appends, or undefined when none is left. */
export function suggestPeriod(periods: readonly number[], max: number): number | undefined {
  const last = periods.at(-1) || 5
  const suggested = PERIOD_SUGGESTIONS.find((period) => period > last && period <= max && !periods.includes(period))
  let next = suggested ?? Math.min(max, Math.max(last + 5, Math.round(last * 1.5)))
  while (periods.includes(next)) next++
  return next <= max ? next : undefined
}

export function isFreeParamKey(key: string, entry: IndicatorMeta, params: IndicatorParams): boolean {
  return PARAM_KEY.test(key) && !(key in params) && !(key in entry.defaultParams)
}

/** "fastLimit" becomes "Fast Limit". */
export function rawParamTitle(key: string): string {
  return key.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/^./, (first) => first.toUpperCase())
}

function isPriceSource(source: string): boolean {
  return PRICE_SOURCES.some((name) => name === source)
}

export function normalizeIndicatorSource(source: string | undefined): string {
  if (!source) return 'close'
  return isPriceSource(source) ? source : (getIndicatorMeta(source.toUpperCase())?.type ?? source)
}

/** Whether `type` is computed from `inputType`, directly or through other indicators. */
export function isComputedFrom(type: string, inputType: string, indicators: readonly IndicatorConfig[]): boolean {
  return inputChainOf(type, indicators).slice(1).includes(inputType)
}

/**
 * Returns the source that the chart really uses. It falls back to the close when the input is not among `indicators`,
 * and for the last link of a circle, counted from the first visible indicator that leads into it.
 */
export function usedSourceOf({ type, source }: IndicatorConfig, indicators: readonly IndicatorConfig[]): string {
  const stored = normalizeIndicatorSource(source)
  if (isPriceSource(stored)) return stored
  if (!indicators.some((other) => other.type === stored)) return 'close'
  const chains = indicators
    .filter(({ visible }) => visible !== false)
    .map((first) => inputChainOf(first.type, indicators))
  return chains.find((chain) => chain.includes(type))?.at(-1) === type ? 'close' : stored
}

/** The type, its input, the input of that, and so on, until one is missing or would come a second time. */
function inputChainOf(type: string, indicators: readonly IndicatorConfig[]): string[] {
  const chain: string[] = []
  let link = indicators.find((other) => other.type === type)
  while (link && !chain.includes(link.type)) {
    chain.push(link.type)
    const input = normalizeIndicatorSource(link.source)
    link = indicators.find((other) => other.type === input)
  }
  return chain
}
