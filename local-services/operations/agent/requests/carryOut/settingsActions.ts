// The theme, the colors of rising and falling prices, and how new charts are drawn.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR, PRICE_COLOR_PRESETS } from '#packages/core/theme/themes.ts'
import type { HandlersOf } from './ActionHandler.ts'
import type { ActionOf, SettingsAction } from '#local-services/operations/agent/requests/RequestedAction.ts'

export const SETTINGS_ACTIONS: HandlersOf<SettingsAction> = {
  theme: (answering, { brightness }) => answering.use('change_settings', { brightness }),
  priceColors: (answering, { colors }) =>
    answering.use('change_settings', { priceColors: priceColorsOf(answering, colors) }),
  newCharts: (answering, { chartType }) => answering.use('change_settings', { chartType }),
}

function priceColorsOf({ reading }: Answering, colors: ActionOf<'priceColors'>['colors']) {
  if (colors === 'red_up' || colors === 'green_up') return colors
  const { up = EDITION_UP_COLOR, down = EDITION_DOWN_COLOR } = reading.request.clientSettings?.priceColors ?? {}
  const wanted = colors === 'swapped' ? { up: down, down: up } : colors
  // "Green for rising prices" leaves red for the falling ones.
  const preset = (['red_up', 'green_up'] as const).find((name) => {
    const its = PRICE_COLOR_PRESETS[name]
    return (wanted.up ?? its.up) === its.up && (wanted.down ?? its.down) === its.down
  })
  // "Make the rising candles blue" leaves the others as they are.
  return preset ?? { up: wanted.up ?? up, down: wanted.down ?? down }
}
