/**
 * Gives the English title and description of each script template, found by template id. The ids
 * contain hyphens and so must be quoted. The first four entries describe indicators that draw
 * lines, levels or marks; those ending in -strategy state one buy and one sell condition, so the
 * text must change with the script's rules. RSI, CCI, Williams %R, BIAS and PSY sell only on
 * falling back through the overbought level. With levels of 30 and 70, say, a rise from 28 to 55
 * and back buys at 30 but never sells, hence the weak-market warning. The slow stochastic's 14, 3,
 * 3 is likewise fixed text.
 */
export default {
  'pine-click-anchored-vwap': {
    title: 'Anchored VWAP (Click Anchor)',
    description:
      'The average price paid since a bar of your choice, such as a breakout or a high-volume low. Right-click a bar to move the anchor.',
  },
  'pine-stochastic': {
    title: 'Stochastic Oscillator',
    description:
      'The slow stochastic (14, 3, 3; not KDJ). Marks crossings of %K and %D in the overbought and oversold zones.',
  },
  'pine-pivot-points': {
    title: 'Classic Pivot Support / Resistance',
    description:
      "PP, S1–S3 and R1–R3 from the previous trading day's high, low and close. The levels stay the same all day.",
  },
  'pine-chandelier-exit': {
    title: 'ATR Trailing Stop',
    description:
      'A stop line that trails by a multiple of ATR, from the highs and lows (chandelier) or from the close. Marks each flip of the trend.',
  },
  'pine-ma-crossover-strategy': {
    title: 'Moving Average Crossover',
    description: 'Buys when the fast EMA crosses above the slow one and sells when it crosses below.',
  },
  'pine-rsi-strategy': {
    title: 'RSI Overbought/Oversold',
    description:
      'Buys when RSI crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-stochastic-strategy': {
    title: 'Stochastic Crossover',
    description: 'Buys when %K crosses above %D and sells when it crosses below.',
  },
  'pine-macd-strategy': {
    title: 'MACD Signal Crossover',
    description: 'Buys when MACD crosses above its signal line and sells when it crosses below.',
  },
  'pine-supertrend-strategy': {
    title: 'Supertrend',
    description: 'Buys when Supertrend flips up and sells when it flips down.',
  },
  'pine-kdj-strategy': {
    title: 'KDJ Golden/Death Cross',
    description: 'Buys when K crosses above D and sells when it crosses below.',
  },
  'pine-cci-strategy': {
    title: 'CCI Overbought/Oversold',
    description:
      'Buys when CCI crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-wr-strategy': {
    title: 'WR Williams %R',
    description:
      'Buys when Williams %R crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-obv-strategy': {
    title: 'OBV On-Balance Volume',
    description: 'Buys when OBV crosses above its average and sells when it crosses below.',
  },
  'pine-roc-strategy': {
    title: 'ROC Rate of Change',
    description: 'Buys when ROC crosses above zero and sells when it crosses below.',
  },
  'pine-trix-strategy': {
    title: 'TRIX Triple Exponential',
    description: 'Buys when TRIX crosses above its signal line and sells when it crosses below.',
  },
  'pine-sar-strategy': {
    title: 'SAR Parabolic',
    description: 'Buys when the price crosses above SAR and sells when it crosses below.',
  },
  'pine-bias-strategy': {
    title: 'BIAS Deviation',
    description:
      'Buys when BIAS crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-psy-strategy': {
    title: 'PSY Psychological Line',
    description:
      'Buys when PSY crosses above the oversold level and sells when it crosses below the overbought level. In a weak market that exit may take a long time.',
  },
  'pine-emv-strategy': {
    title: 'EMV Ease of Movement',
    description: 'Buys when EMV crosses above zero and sells when it crosses below.',
  },
}
