import { ChartController } from '#chart/engine/ChartController.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { readSetting } from './controls/useSetting.ts'
import { REPORTING_CALLBACKS } from './sections/reports/reports.ts'

/** What is fixed when a chart is built: its parts, its callbacks, and the settings that need a reload. */
export function createChart(container: HTMLElement): ChartController {
  return new ChartController({
    ...REPORTING_CALLBACKS,
    container,
    theme: CLASSIC_DARK_THEME,
    parts: indicatorParts(),
    mobile: readSetting('mobile') === 'on',
  })
}
