/**
 * Simplified Chinese notices on which stocks a question covers; names are parted by the
 * enumeration comma.
 */
export default {
  historical: '历史复盘',
  nameSeparator: '、',
  noneResolved: 'Agent 无法识别这些股票',
  truncated: '本次提问包含前 {count} 只',
  skipped: '未包含在提问中：{names}',
}
