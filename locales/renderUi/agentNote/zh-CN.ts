/**
 * Labels AI chart notes in Simplified Chinese; tooltipLevel omits the time.
 */
export default {
  volumePane: '成交量',
  tooltip: 'AI 标注 · {pane} · {time} · {value}',
  tooltipLevel: 'AI 标注 · {pane} · {value}',
  tooltipSpan: 'AI 标注 · {pane} · {time}',
}
