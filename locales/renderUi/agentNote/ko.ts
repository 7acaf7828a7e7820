/**
 * Labels AI chart notes in Korean, with or without time or value.
 */
export default {
  volumePane: '거래량',
  tooltip: 'AI 메모 · {pane} · {time} · {value}',
  tooltipLevel: 'AI 메모 · {pane} · {value}',
  tooltipSpan: 'AI 메모 · {pane} · {time}',
}
