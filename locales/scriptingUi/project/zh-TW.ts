/**
 * Explains in Traditional Chinese why no trades resulted, with or without entry orders.
 */
export default {
  noFillDetail: '腳本發出了開倉指令，但沒有形成交易。',
  noEntry: '腳本在該區間內沒有發出開倉訊號。',
}
