/**
 * The indicators whose panels can carry the agent's notes, and the lines on which a point can sit: the name that the agent
 * reads and writes, by the key of the line's values.
 */
export const NOTE_LINES: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  MACD: { dif: 'DIF', dea: 'DEA', histogram: 'Histogram' },
  RSI: { rsi: 'RSI' },
  KDJ: { k: 'K', d: 'D', j: 'J' },
  CCI: { cci: 'CCI' },
  WILLR: { willr: 'Williams %R' },
  OBV: { obv: 'OBV' },
}

/** The output line that a point on the volume bars names. */
export const VOLUME_NOTE_LINE = 'volume'
