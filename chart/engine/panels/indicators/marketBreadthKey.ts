import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'

const KEYS_BY_MODE = ['adLine', 'mcClellan', 'trin'] as const

/** Of its three series, market breadth shows the one that its parameter `mode` names. */
export function marketBreadthKey(params: IndicatorParams | undefined): (typeof KEYS_BY_MODE)[number] {
  return KEYS_BY_MODE[Math.round(Number(params?.mode))] ?? KEYS_BY_MODE[0]
}
