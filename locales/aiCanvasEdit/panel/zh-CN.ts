/**
 * Simplified Chinese side panel text; several questions share one result page.
 */
export default {
  locked: '画布正在运行，完成后可以修改。',
  hint: '选择一块来修改',
  title: '{name} · {hint}',
  source: '股票来源',
  filterLast: '后面没有回答的块，结果只有股票列表。',
  composed: '几个提问会写在同一页里。',
}
