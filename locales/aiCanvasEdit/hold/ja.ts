/**
 * Japanese holdings text; the counter 銘柄 follows {n}, and one summary omits {day}.
 */
export default {
  summary: '{n}銘柄を保有、最後の記録は{day}',
  summaryNoDay: '台帳に{n}銘柄',
  record: '保有銘柄を記録',
  dragHint: '証券会社の保有一覧のスクリーンショットをドロップできます。',
  withWatch: 'ウォッチリストも含める',
}
