/**
 * Japanese wording for Wyckoff chart readings, grouped by range kind, state, price level, phase
 * and event. Each event code has a compact label in eventsShort and a fuller one in events, under
 * identical keys. For example, sc is 売り一巡 in short and セリングクライマックス in full. The ar and reaction
 * entries are opposites, a rebound and a pullback, so they must not be swapped.
 */
export default {
  "hypothesis": "仮説",
  "kinds": {
    "accumulation": "買い集め",
    "reaccumulation": "再買い集め",
    "distribution": "売り抜け",
    "redistribution": "再売り抜け"
  },
  "states": {
    "forming": "形成中",
    "confirmed": "確定",
    "completed": "完了",
    "failed": "不成立"
  },
  "card": {
    "invalidation": "無効水準",
    "measured1": "値幅目標1",
    "measured2": "値幅目標2",
    "pnfConservative": "P&F控えめ目標",
    "pnfAggressive": "P&F強気目標"
  },
  "phases": {
    "a": "フェーズA",
    "b": "フェーズB",
    "c": "フェーズC",
    "d": "フェーズD",
    "e": "フェーズE"
  },
  "eventsShort": {
    "ps": "初期支持",
    "sc": "売り一巡",
    "psy": "初期供給",
    "bc": "買い一巡",
    "ar": "反発",
    "st": "再試し",
    "spring": "スプリング",
    "test": "テスト",
    "sos": "強さ",
    "lps": "最終支持",
    "bu": "押し戻し",
    "ut": "上振れ",
    "utad": "最終上振れ",
    "sow": "弱さ",
    "lpsy": "最終供給",
    "reaction": "反落"
  },
  "events": {
    "ps": "下落後の初期支持",
    "sc": "セリングクライマックス",
    "psy": "上昇後の初期供給",
    "bc": "バイイングクライマックス",
    "ar": "自律反発",
    "st": "二次テスト",
    "spring": "支持線割れからの回復",
    "test": "極値の再テスト",
    "sos": "強さの兆候",
    "lps": "最後の支持点",
    "bu": "上抜け後の押し目",
    "ut": "抵抗線超えからの反落",
    "utad": "売り抜け後のアップスラスト",
    "sow": "弱さの兆候",
    "lpsy": "最後の供給点",
    "reaction": "自律反落"
  }
}
