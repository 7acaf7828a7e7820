/**
 * Traditional Chinese wording for Wyckoff chart readings, grouped by range kind, state, price
 * level, phase and event. Distribution is 出貨 here, and the full utad text repeats that word, so
 * change them together. Codes match between eventsShort and events; bu, for example, is 回測 in
 * short and 突破後回測 in full, which adds that the pullback follows a breakout.
 */
export default {
  "hypothesis": "假設",
  "kinds": {
    "accumulation": "吸籌",
    "reaccumulation": "再吸籌",
    "distribution": "出貨",
    "redistribution": "再出貨"
  },
  "states": {
    "forming": "形成中",
    "confirmed": "已確認",
    "completed": "已完成",
    "failed": "已失敗"
  },
  "card": {
    "invalidation": "失效價",
    "measured1": "等幅目標 1",
    "measured2": "等幅目標 2",
    "pnfConservative": "點數圖保守目標",
    "pnfAggressive": "點數圖積極目標"
  },
  "phases": {
    "a": "A 階段",
    "b": "B 階段",
    "c": "C 階段",
    "d": "D 階段",
    "e": "E 階段"
  },
  "eventsShort": {
    "ps": "初步支撐",
    "sc": "賣壓高潮",
    "psy": "初步供給",
    "bc": "買盤高潮",
    "ar": "反彈",
    "st": "二測",
    "spring": "彈簧",
    "test": "測試",
    "sos": "強勢",
    "lps": "最後支撐",
    "bu": "回測",
    "ut": "上衝",
    "utad": "最後上衝",
    "sow": "弱勢",
    "lpsy": "最後供給",
    "reaction": "回落"
  },
  "events": {
    "ps": "下跌後的初步支撐",
    "sc": "恐慌賣壓高潮",
    "psy": "上漲後的初步供給",
    "bc": "追價買盤高潮",
    "ar": "自動反彈",
    "st": "二次測試",
    "spring": "跌破支撐後收回",
    "test": "極值回測",
    "sos": "強勢訊號",
    "lps": "最後支撐點",
    "bu": "突破後回測",
    "ut": "上衝回落",
    "utad": "出貨後上衝回落",
    "sow": "弱勢訊號",
    "lpsy": "最後供給點",
    "reaction": "自動回落"
  }
}
