/**
 * Traditional Chinese texts for the outcome of recording a day; the `reason` texts end the
 * sentence of `notInLedger`.
 */
export default {
  line: '{day} 已記錄：{changes}',
  same: '沒有變化',
  partial: '尚未計入帳本：{names}',
  notInLedger: '未計入帳本：{names}。{reason}',
  reasonIncomplete: '缺少數量或成本。',
  reasonSequence: '與之後的交易有衝突。',
  reasonDiffers: '已記錄的交易得出的數量不同。請補上缺少的交易後重試。',
  reasonPending: '匯入被中斷。',
  retry: '重試',
}
