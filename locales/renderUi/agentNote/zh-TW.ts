/**
 * Labels AI chart notes in Traditional Chinese; tooltipSpan omits the value.
 */
export default {
  volumePane: '成交量',
  tooltip: 'AI 標註 · {pane} · {time} · {value}',
  tooltipLevel: 'AI 標註 · {pane} · {value}',
  tooltipSpan: 'AI 標註 · {pane} · {time}',
}
