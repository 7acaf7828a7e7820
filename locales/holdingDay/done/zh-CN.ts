/**
 * Simplified Chinese texts for the outcome of recording a day; the `reason` texts end the sentence
 * of `notInLedger`.
 */
export default {
  line: '{day} 已记录：{changes}',
  same: '没有变化',
  partial: '尚未计入账本：{names}',
  notInLedger: '未计入账本：{names}。{reason}',
  reasonIncomplete: '缺少数量或成本。',
  reasonSequence: '与之后的交易有冲突。',
  reasonDiffers: '已记录的交易得出的数量不同。请补上缺少的交易后重试。',
  reasonPending: '导入被中断。',
  retry: '重试',
}
