import { formatTurnoverText } from '#app/i18n/numbers/amounts.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'

/** A number of the volume panel, in the unit that the panel shows at present. */
export function formatVolumeMetric(
  { renderers, currentMarket, currentSymbolCode }: PassContext,
  value: number,
): string {
  return renderers.volumeRenderer.showsTurnover()
    ? formatTurnoverText(value)
    : formatVolumeByAsset(value, currentMarket, currentSymbolCode)
}
