/*
 * Builds the configuration of a new indicator instance. Defaults come from the catalogue entry, or
 * from one colour and empty parameters if the type has none, and the overrides are laid over them
 * last. The pane follows from a set of types joined from three lists; a type outside it goes to
 * "sub".
 */
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, OVERLAY_INDICATOR_TYPE_SET } from '#packages/core/indicators/indicatorMeta.ts'

const FALLBACK_COLOR = '#5b5ef4'

const PRICE_PANE_ANALYSES = ['SMC', 'MAIN_FORCE', 'CHANLUN', 'DOW_THEORY', 'VOLUME_PROFILE']

const OVERLAYS_WITHOUT_ENTRY = [
  'DEMA',
  'TEMA',
  'LSMA',
  'MCGINLEY',
  'HAMMING',
  'MACROSS',
  'EMACROSS',
  'MAEMACROSS',
  'AVGPRICE',
  'MEDPRICE',
  'TYPPRICE',
  'PRICECHANNEL',
  'CHANDELIER',
  'CHANDEKROLL',
  'WEEKHIGHLOW',
  'PIVOT',
  'FRACTAL',
]

const PRICE_PANE_TYPES = new Set([...OVERLAY_INDICATOR_TYPE_SET, ...PRICE_PANE_ANALYSES, ...OVERLAYS_WITHOUT_ENTRY])

/** A new instance with copies of the catalogue's defaults. An override replaces its field whole; it is not merged. */
export function createIndicatorInstance(type: string, overrides: Partial<IndicatorConfig> = {}): IndicatorConfig {
  const entry = getIndicatorMeta(type)
  const lineWidths = entry?.defaultLineWidths
  // An undefined value would otherwise overwrite a default in the spread below. The values that
  // remain are passed on uncopied, so the instance shares them with the caller.
  const given = Object.entries(overrides).filter(([, value]) => value !== undefined)
  return {
    type,
    params: structuredClone(entry?.defaultParams ?? {}),
    style: {
      colors: [...(entry?.defaultColors ?? [FALLBACK_COLOR])],
      lineWidth: 1,
      ...(lineWidths && { lineWidths: [...lineWidths] }),
    },
    visible: true,
    panelId: PRICE_PANE_TYPES.has(type) ? 'main' : 'sub',
    ...Object.fromEntries(given),
  }
}
