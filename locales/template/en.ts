export default {
  'pine-click-anchored-vwap': {
    title: '[Pine] Anchored VWAP (Click Anchor)',
    description:
      'The average price paid since a bar of your choice, such as a breakout or a high-volume low. Right-click a bar to move the anchor.',
  },
  'pine-stochastic': {
    title: '[Pine] Stochastic Oscillator',
    description:
      'The slow stochastic (14, 3, 3; not KDJ). Marks crossings of %K and %D in the overbought and oversold zones.',
  },
  'pine-pivot-points': {
    title: '[Pine] Classic Pivot Support / Resistance',
    description:
      "PP, S1–S3 and R1–R3 from the previous trading day's high, low and close. The levels stay the same all day.",
  },
  'pine-chandelier-exit': {
    title: '[Pine] ATR Trailing Stop',
    description:
      'A stop line that trails by a multiple of ATR, from the highs and lows (chandelier) or from the close. Marks each flip of the trend.',
  },
  'pine-ma-crossover-strategy': {
    title: '[Pine] Moving Average Crossover Strategy',
    description: 'Buys when the fast EMA crosses above the slow one and sells when it crosses below.',
  },
  'pine-rsi-strategy': {
    title: '[Pine] RSI Overbought/Oversold Strategy',
    description:
      'Buys when RSI crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-stochastic-strategy': {
    title: '[Pine] Stochastic Oscillator Strategy',
    description: 'Buys when %K crosses above %D and sells when it crosses below.',
  },
  'pine-macd-strategy': {
    title: '[Pine] MACD Signal Crossover Strategy',
    description: 'Buys when MACD crosses above its signal line and sells when it crosses below.',
  },
  'pine-supertrend-strategy': {
    title: '[Pine] Supertrend Trend Strategy',
    description: 'Buys when Supertrend flips up and sells when it flips down.',
  },
  'pine-kdj-strategy': {
    title: '[Pine] KDJ Golden/Death Cross Strategy',
    description: 'Buys when K crosses above D and sells when it crosses below.',
  },
  'pine-cci-strategy': {
    title: '[Pine] CCI Overbought/Oversold Strategy',
    description:
      'Buys when CCI crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-wr-strategy': {
    title: '[Pine] WR Williams %R Strategy',
    description:
      'Buys when Williams %R crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-obv-strategy': {
    title: '[Pine] OBV On-Balance Volume Strategy',
    description: 'Buys when OBV crosses above its average and sells when it crosses below.',
  },
  'pine-roc-strategy': {
    title: '[Pine] ROC Rate of Change Strategy',
    description: 'Buys when ROC crosses above zero and sells when it crosses below.',
  },
  'pine-trix-strategy': {
    title: '[Pine] TRIX Triple Exponential Strategy',
    description: 'Buys when TRIX crosses above its signal line and sells when it crosses below.',
  },
  'pine-sar-strategy': {
    title: '[Pine] SAR Parabolic Strategy',
    description: 'Buys when the price crosses above SAR and sells when it crosses below.',
  },
  'pine-bias-strategy': {
    title: '[Pine] BIAS Deviation Strategy',
    description:
      'Buys when BIAS crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-psy-strategy': {
    title: '[Pine] PSY Psychological Line Strategy',
    description:
      'Buys when PSY crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-emv-strategy': {
    title: '[Pine] EMV Ease of Movement Strategy',
    description: 'Buys when EMV crosses above zero and sells when it crosses below.',
  },
}
