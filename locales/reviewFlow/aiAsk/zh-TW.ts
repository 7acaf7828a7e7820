/**
 * Traditional Chinese notices on which stocks a question covers; names are parted by the
 * enumeration comma.
 */
export default {
  historical: '歷史複盤',
  nameSeparator: '、',
  noneResolved: 'Agent 無法識別這些股票',
  truncated: '本次提問包含前 {count} 檔',
  skipped: '未包含在提問中：{names}',
}
