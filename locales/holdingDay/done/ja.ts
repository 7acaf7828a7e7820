/**
 * Japanese texts for the outcome of recording a day; the `reason` texts bring the full stop that
 * `notInLedger` lacks at its end.
 */
export default {
  line: '{day}を記録しました：{changes}',
  same: '変更なし',
  partial: '台帳に未反映：{names}',
  notInLedger: '台帳に未反映：{names}。{reason}',
  reasonIncomplete: '数量または取得単価がありません。',
  reasonSequence: '後の取引と矛盾します。',
  reasonDiffers: '記録済みの取引と数量が合いません。不足している取引を追加してから再試行してください。',
  reasonPending: '取り込みが中断されました。',
  retry: '再試行',
}
