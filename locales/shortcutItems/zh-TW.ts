/**
 * Supplies the Traditional Chinese wording for the keyboard shortcut list, as label and
 * description pairs found by action key. The vocabulary differs from Simplified Chinese and is not
 * a character-by-character conversion: a bar is K 棒, the F9 entry speaks of 五檔, and undo is 復原.
 * Converting the Simplified texts automatically would therefore lose these terms. Alternative
 * bindings are marked 備用, and the second delete entry names Backspace instead. Replay steps are
 * counted in bars with 根, and watchlist moves count instruments with 檔, so the measure word has to
 * follow the thing being counted.
 */
export default {
  SHOW_SHORTCUTS: {
    label: '快速鍵說明',
    description: '快速鍵說明',
  },
  SHOW_SHORTCUTS_ALT: {
    label: '快速鍵說明（備用）',
    description: '快速鍵說明（備用）',
  },
  QUICK_SH_INDEX: {
    label: '上證指數',
    description: '上證指數',
  },
  QUICK_SZ_INDEX: {
    label: '深證成指',
    description: '深證成指',
  },
  TOGGLE_INTRADAY_CANDLE: {
    label: '分時 / K線',
    description: '在分時圖和日 K 線之間切換',
  },
  OPEN_WATCHLIST_F6: {
    label: '開啟自選',
    description: '開啟自選',
  },
  OPEN_STOCK_PICKER_F7: {
    label: '選股 / 搜尋',
    description: '開啟標的選擇器',
  },
  CYCLE_TIMEFRAME_F8: {
    label: '切換週期',
    description: '循環切換常用圖表週期',
  },
  OPEN_ORDERFLOW_F9: {
    label: '開啟五檔',
    description: '開啟五檔',
  },
  OPEN_FUNDAMENTALS_F10: {
    label: '個股資料',
    description: '開啟右側行情與個股資料面板',
  },
  CHART_TYPE_CANDLE: {
    label: 'K線圖',
    description: 'K線圖',
  },
  SCROLL_TO_LATEST: {
    label: '跳到最新',
    description: '跳到最新',
  },
  CHART_ZOOM_IN: {
    label: '放大 K 棒',
    description: '放大 K 棒（顯示較少根數）',
  },
  CHART_ZOOM_OUT: {
    label: '縮小 K 棒',
    description: '縮小 K 棒（顯示較多根數）',
  },
  CHART_PAN_LEFT: {
    label: '向左平移',
    description: '向左平移 K 棒',
  },
  CHART_PAN_RIGHT: {
    label: '向右平移',
    description: '向右平移 K 棒',
  },
  SCROLL_TO_EARLIEST: {
    label: '跳到最早',
    description: '跳到最早的 K 棒',
  },
  TOGGLE_FULLSCREEN: {
    label: '全螢幕',
    description: '全螢幕',
  },
  HIDE_ALL_DRAWINGS: {
    label: '隱藏/顯示全部繪圖',
    description: '隱藏/顯示全部繪圖',
  },
  CURSOR: {
    label: '游標工具',
    description: '游標工具',
  },
  TREND_LINE: {
    label: '趨勢線',
    description: '趨勢線',
  },
  HORIZONTAL_LINE: {
    label: '水平線',
    description: '水平線',
  },
  FIB_RETRACEMENT: {
    label: '費波那契回檔',
    description: '費波那契回檔',
  },
  TEXT: {
    label: '文字',
    description: '文字',
  },
  UNDO: {
    label: '復原',
    description: '復原',
  },
  REDO: {
    label: '重做',
    description: '重做',
  },
  REDO_ALT: {
    label: '重做（備用）',
    description: '重做（備用）',
  },
  DELETE: {
    label: '刪除選取項目',
    description: '刪除選取項目',
  },
  DELETE_ALT: {
    label: '刪除選取項目（Backspace）',
    description: '刪除選取項目（Backspace）',
  },
  ESCAPE: {
    label: '取消目前操作',
    description: '取消目前操作',
  },
  TOGGLE_AI_PANEL: {
    label: 'AI 分析',
    description: 'AI 分析',
  },
  TRIGGER_AI_ANALYSIS: {
    label: '執行 AI 分析',
    description: '執行 AI 分析',
  },
  OPEN_INDICATOR_PICKER: {
    label: '指標選擇器',
    description: '指標選擇器',
  },
  OPEN_INDICATOR_PICKER_ALT: {
    label: '指標選擇器（備用）',
    description: '指標選擇器（備用）',
  },
  REPLAY_PLAY_PAUSE: {
    label: '播放/暫停',
    description: '播放/暫停',
  },
  REPLAY_STEP_BACKWARD: {
    label: '後退一根',
    description: '後退一根',
  },
  REPLAY_STEP_FORWARD: {
    label: '前進一根',
    description: '前進一根',
  },
  WATCHLIST_PREV: {
    label: '上一檔自選',
    description: '上一檔自選',
  },
  WATCHLIST_NEXT: {
    label: '下一檔自選',
    description: '下一檔自選',
  },
  WATCHLIST_ADD_CURRENT: {
    label: '加入自選',
    description: '加入自選',
  },
  RIGHT_PANEL_REVIEW: {
    label: '開啟複盤工作台',
    description: '開啟複盤工作台',
  },
  TOGGLE_EDITOR: {
    label: '腳本工作室',
    description: '腳本工作室',
  },
  SAVE_SCRIPT: {
    label: '儲存腳本',
    description: '儲存腳本',
  },
  RUN_SCRIPT: {
    label: '執行腳本',
    description: '執行腳本',
  },
}
