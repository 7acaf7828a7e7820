/** By the keys of their models: what tracks the same thing gets the same news, or a future would stray from its index. */
const TRACKERS: [keys: string, volatility: number, market: string, marketShare: number][] = [
  ['000300.SH 510300.SH futures:IF', 0.011, 'CN', 0.96],
  ['000016.SH futures:IH', 0.01, 'CN', 0.96],
  ['000905.SH futures:IC', 0.013, 'CN', 0.96],
  ['000852.SH futures:IM', 0.015, 'CN', 0.96],
  ['399006.SZ 159915.SZ', 0.016, 'CN', 0.96],
  ['HSI.HK 02800.HK', 0.011, 'HK', 0.96],
  ['HSCEI.HK 02828.HK', 0.011, 'HK', 0.96],
  ['HSTECH.HK 03033.HK', 0.016, 'HK', 0.96],
  ['SPX SPY ES1', 0.011, 'US', 0.96],
  ['IXIC QQQ NQ1', 0.014, 'US', 0.96],
  ['DJI YM1', 0.01, 'US', 0.96],
  ['XAU/USD GC1 XAU/USDT', 0.01, 'precious', 0.85],
  ['XAG/USD SI1', 0.017, 'precious', 0.85],
  ['WTI/USD CL1', 0.02, 'oil', 0.85],
  ['futures:AU futures:AU_TD futures:MAU_TD futures:AU9999 futures:AU9995 518880.SH', 0.01, 'precious', 0.9],
  ['futures:AG futures:AG_TD', 0.015, 'precious', 0.9],
]

export const UNDERLYING_BY_KEY = new Map(
  TRACKERS.flatMap(([keys, volatility, market, marketShare]) =>
    keys.split(' ').map((tracker, _, [key]) => [tracker, { key: key!, volatility, market, marketShare }] as const),
  ),
)
