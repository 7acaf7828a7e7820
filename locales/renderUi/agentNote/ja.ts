/**
 * Labels AI chart notes in Japanese, with or without time or value.
 */
export default {
  volumePane: '出来高',
  tooltip: 'AIメモ · {pane} · {time} · {value}',
  tooltipLevel: 'AIメモ · {pane} · {value}',
  tooltipSpan: 'AIメモ · {pane} · {time}',
}
