// The backtest settings as the texts of their dialog. An empty field means "as the script says", and only a filled one
// is stored as explicit.
import { Decimal } from '#packages/core/math/Decimal.ts'
import { OVERRIDING_FIELDS, type BacktestConfig } from '#pine/backtest/BacktestConfig.ts'
import type { BacktestSettings } from '#scripts/library/store/runSlice.ts'

interface NumberRule {
  labelKey: string
  /** In the unit that is typed. */
  min: number
  max: number
  isWhole?: boolean
  /** Typed as a percentage, and stored as a fraction. */
  isPercent?: boolean
}

export const NUMBER_FIELDS = {
  initialCapital: { labelKey: 'scriptStudio.runConfig.initialCapital', min: 1, max: 1e12 },
  positionSizePct: { labelKey: 'scriptStudio.runConfig.positionSizePct', min: 0.01, max: 100, isPercent: true },
  commission: { labelKey: 'scriptStudio.runConfig.commission', min: 0, max: 10, isPercent: true },
  slippage: { labelKey: 'scriptStudio.runConfig.slippage', min: 0, max: 1000, isWhole: true },
  lotSize: { labelKey: 'scriptStudio.runConfig.lotSize', min: 1, max: 1_000_000, isWhole: true },
} satisfies Partial<Record<keyof BacktestConfig, NumberRule>>

export type NumberField = keyof typeof NUMBER_FIELDS
export const NUMBER_FIELD_NAMES = Object.keys(NUMBER_FIELDS) as NumberField[]

export type SettingsForm = Record<NumberField, string> &
  Pick<BacktestSettings, 'tradeDirection' | 'showScriptSignalShapes'> & { fillTiming: '' | 'open' | 'close' }

export function formOf(settings: BacktestSettings): SettingsForm {
  const { backtestConfig: config, explicitBacktestConfigFields: explicit, tradeDirection } = settings
  // No script declares a lot size, so that one counts whenever it is there.
  const isSet = (name: keyof BacktestConfig) =>
    config[name] !== undefined && (name === 'lotSize' || explicit.includes(name))
  const textOf = (name: NumberField) => (isSet(name) ? new Decimal(config[name]!).times(scaleOf(name)).toFixed() : '')
  return {
    ...(Object.fromEntries(NUMBER_FIELD_NAMES.map((name) => [name, textOf(name)])) as Record<NumberField, string>),
    fillTiming: isSet('processOrdersOnClose') ? (config.processOrdersOnClose ? 'close' : 'open') : '',
    tradeDirection,
    showScriptSignalShapes: settings.showScriptSignalShapes,
  }
}

/** The form must be valid. The settings that it has no field for stay as they are in `before`. */
export function settingsOf(form: SettingsForm, before: BacktestConfig): BacktestSettings {
  const config: BacktestConfig = { ...before }
  for (const name of NUMBER_FIELD_NAMES) {
    const typed = readNumber(form[name])
    if (typed === undefined) delete config[name]
    else config[name] = new Decimal(typed).div(scaleOf(name)).toNumber()
  }
  if (form.fillTiming) config.processOrdersOnClose = form.fillTiming === 'close'
  else delete config.processOrdersOnClose
  return {
    backtestConfig: config,
    explicitBacktestConfigFields: OVERRIDING_FIELDS.filter((name) => name in config),
    tradeDirection: form.tradeDirection,
    showScriptSignalShapes: form.showScriptSignalShapes,
  }
}

export function isValidField(name: NumberField, text: string): boolean {
  const { min, max, isWhole }: NumberRule = NUMBER_FIELDS[name]
  const typed = readNumber(text)
  return typed === undefined || (typed >= min && typed <= max && (!isWhole || Number.isInteger(typed)))
}

/** Undefined for an empty field, and NaN for one that holds no number. Commas may group thousands, and nothing else. */
function readNumber(text: string): number | undefined {
  const typed = text.normalize('NFKC').trim()
  if (!typed) return undefined
  return /^(\d*|[1-9]\d{0,2}(,\d{3})+)(\.\d*)?$/.test(typed) ? Number(typed.replaceAll(',', '')) : NaN
}

function scaleOf(name: NumberField): number {
  return 'isPercent' in NUMBER_FIELDS[name] ? 100 : 1
}
