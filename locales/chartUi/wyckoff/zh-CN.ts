/**
 * Simplified Chinese wording for Wyckoff chart readings, grouped by range kind, state, price
 * level, phase and event. Codes match between eventsShort and events; st, for example, is 二测 in
 * short and 二次测试 in full. The full forms add context the short ones drop, such as ps coming after
 * a decline and psy after a rise. P&F is written out as 点数图.
 */
export default {
  "hypothesis": "假设",
  "kinds": {
    "accumulation": "吸筹",
    "reaccumulation": "再吸筹",
    "distribution": "派发",
    "redistribution": "再派发"
  },
  "states": {
    "forming": "形成中",
    "confirmed": "已确认",
    "completed": "已完成",
    "failed": "已失败"
  },
  "card": {
    "invalidation": "失效位",
    "measured1": "量度目标 1",
    "measured2": "量度目标 2",
    "pnfConservative": "点数图保守目标",
    "pnfAggressive": "点数图激进目标"
  },
  "phases": {
    "a": "A 阶段",
    "b": "B 阶段",
    "c": "C 阶段",
    "d": "D 阶段",
    "e": "E 阶段"
  },
  "eventsShort": {
    "ps": "初步支撑",
    "sc": "抛售高潮",
    "psy": "初步供应",
    "bc": "抢购高潮",
    "ar": "反弹",
    "st": "二测",
    "spring": "弹簧",
    "test": "测试",
    "sos": "强势",
    "lps": "最后支撑",
    "bu": "回踩",
    "ut": "上冲",
    "utad": "最后上冲",
    "sow": "弱势",
    "lpsy": "最后供应",
    "reaction": "回落"
  },
  "events": {
    "ps": "下跌后的初步支撑",
    "sc": "恐慌抛售高潮",
    "psy": "上涨后的初步供应",
    "bc": "追涨抢购高潮",
    "ar": "自动反弹",
    "st": "二次测试",
    "spring": "跌破支撑后收回",
    "test": "极值回测",
    "sos": "强势信号",
    "lps": "最后支撑点",
    "bu": "突破后回踩",
    "ut": "上冲回落",
    "utad": "派发后上冲回落",
    "sow": "弱势信号",
    "lpsy": "最后供应点",
    "reaction": "自动回落"
  }
}
