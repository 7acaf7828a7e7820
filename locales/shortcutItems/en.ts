/**
 * English names of the shortcut commands, keyed by command id, each with a label and a
 * description. Many descriptions repeat the label; they differ where more can be said, as for
 * CHART_ZOOM_IN, which shows fewer bars, and CHART_ZOOM_OUT, which shows more. Ids ending in _ALT
 * give a second key for the same command, and their text says so to keep the two rows apart. Ids
 * such as CYCLE_TIMEFRAME_F8 contain a key, but their text leaves it out, so the wording still
 * holds when the keys change. DELETE_ALT is different: its text names Backspace.
 */
export default {
  SHOW_SHORTCUTS: {
    label: 'Shortcut list',
    description: 'Shortcut list',
  },
  SHOW_SHORTCUTS_ALT: {
    label: 'Shortcut list (second key)',
    description: 'Shortcut list (second key)',
  },
  QUICK_SH_INDEX: {
    label: 'SSE Composite',
    description: 'SSE Composite',
  },
  QUICK_SZ_INDEX: {
    label: 'SZSE Component',
    description: 'SZSE Component',
  },
  TOGGLE_INTRADAY_CANDLE: {
    label: 'Intraday / candles',
    description: 'Switch between the intraday and the daily chart',
  },
  OPEN_WATCHLIST_F6: {
    label: 'Open watchlist',
    description: 'Open watchlist',
  },
  OPEN_STOCK_PICKER_F7: {
    label: 'Find instrument',
    description: 'Open the instrument picker',
  },
  CYCLE_TIMEFRAME_F8: {
    label: 'Next timeframe',
    description: 'Step through the common timeframes',
  },
  OPEN_ORDERFLOW_F9: {
    label: 'Open order book',
    description: 'Open order book',
  },
  OPEN_FUNDAMENTALS_F10: {
    label: 'Company data',
    description: 'Open the panel with quote and company data',
  },
  CHART_TYPE_CANDLE: {
    label: 'Candlestick chart',
    description: 'Candlestick chart',
  },
  SCROLL_TO_LATEST: {
    label: 'Go to latest',
    description: 'Go to latest',
  },
  CHART_ZOOM_IN: {
    label: 'Zoom in',
    description: 'Zoom in to show fewer bars',
  },
  CHART_ZOOM_OUT: {
    label: 'Zoom out',
    description: 'Zoom out to show more bars',
  },
  CHART_PAN_LEFT: {
    label: 'Pan left',
    description: 'Pan the chart to the left',
  },
  CHART_PAN_RIGHT: {
    label: 'Pan right',
    description: 'Pan the chart to the right',
  },
  SCROLL_TO_EARLIEST: {
    label: 'Go to earliest',
    description: 'Go to the earliest bar',
  },
  TOGGLE_FULLSCREEN: {
    label: 'Full screen',
    description: 'Full screen',
  },
  HIDE_ALL_DRAWINGS: {
    label: 'Hide or show all drawings',
    description: 'Hide or show all drawings',
  },
  CURSOR: {
    label: 'Cursor',
    description: 'Cursor',
  },
  TREND_LINE: {
    label: 'Trend line',
    description: 'Trend line',
  },
  HORIZONTAL_LINE: {
    label: 'Horizontal line',
    description: 'Horizontal line',
  },
  FIB_RETRACEMENT: {
    label: 'Fibonacci retracement',
    description: 'Fibonacci retracement',
  },
  TEXT: {
    label: 'Text',
    description: 'Text',
  },
  UNDO: {
    label: 'Undo',
    description: 'Undo',
  },
  REDO: {
    label: 'Redo',
    description: 'Redo',
  },
  REDO_ALT: {
    label: 'Redo (second key)',
    description: 'Redo (second key)',
  },
  DELETE: {
    label: 'Delete selection',
    description: 'Delete selection',
  },
  DELETE_ALT: {
    label: 'Delete selection (Backspace)',
    description: 'Delete selection (Backspace)',
  },
  ESCAPE: {
    label: 'Cancel current action',
    description: 'Cancel current action',
  },
  TOGGLE_AI_PANEL: {
    label: 'Agent',
    description: 'Show or hide the Agent',
  },
  TRIGGER_AI_ANALYSIS: {
    label: 'Analyze the chart',
    description: 'Let the Agent read the chart',
  },
  OPEN_INDICATOR_PICKER: {
    label: 'Indicator picker',
    description: 'Indicator picker',
  },
  OPEN_INDICATOR_PICKER_ALT: {
    label: 'Indicator picker (second key)',
    description: 'Indicator picker (second key)',
  },
  REPLAY_PLAY_PAUSE: {
    label: 'Play or pause',
    description: 'Play or pause',
  },
  REPLAY_STEP_BACKWARD: {
    label: 'Step back',
    description: 'Step back',
  },
  REPLAY_STEP_FORWARD: {
    label: 'Step forward',
    description: 'Step forward',
  },
  WATCHLIST_PREV: {
    label: 'Previous in watchlist',
    description: 'Previous in watchlist',
  },
  WATCHLIST_NEXT: {
    label: 'Next in watchlist',
    description: 'Next in watchlist',
  },
  WATCHLIST_ADD_CURRENT: {
    label: 'Add to watchlist',
    description: 'Add to watchlist',
  },
  RIGHT_PANEL_REVIEW: {
    label: 'Open daily review',
    description: 'Open daily review',
  },
  TOGGLE_EDITOR: {
    label: 'Script studio',
    description: 'Script studio',
  },
  SAVE_SCRIPT: {
    label: 'Save script',
    description: 'Save script',
  },
  RUN_SCRIPT: {
    label: 'Run script',
    description: 'Run script',
  },
}
