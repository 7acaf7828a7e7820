/*
 * Gives a pivot, break or equal level its text: Chinese if the parameters ask for it, otherwise
 * the type itself.
 */
import type { SmcParams } from '#packages/core/analysis/smcParams.ts'

const CHINESE_LABELS = {
  HH: '更高高点',
  HL: '更高低点',
  LH: '更低高点',
  LL: '更低低点',
  BOS: '结构突破',
  CHoCH: '趋势转折',
  EQH: '等高',
  EQL: '等低',
}

export function labelOf(type: keyof typeof CHINESE_LABELS, params: SmcParams): string {
  return params.useChineseLabels ? CHINESE_LABELS[type] : type
}
