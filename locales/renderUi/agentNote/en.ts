/**
 * Labels AI chart notes in English, with or without time or value.
 */
export default {
  volumePane: 'Volume',
  tooltip: 'AI note · {pane} · {time} · {value}',
  tooltipLevel: 'AI note · {pane} · {value}',
  tooltipSpan: 'AI note · {pane} · {time}',
}
