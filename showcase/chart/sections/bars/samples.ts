import type { BarRecipe } from '#chart/engine/bars/generateBars.testing.ts'

export interface Sample {
  instrument: { code: string; name: string; market: string; type: string }
  prices: Pick<BarRecipe, 'price' | 'volatility' | 'tickSize'>
  /** No bar closes further than this fraction from the one before. */
  limitPct?: number
}

const coin = (code: string, name: string) => ({ code, name, market: 'FX', type: 'crypto' })

/** An ordinary coin, a stock that often hits its limit (best seen on daily bars), and the prices that break scales. */
export const SAMPLES = {
  coin: { instrument: coin('ETH/USDT', 'Ether'), prices: { price: 3500, tickSize: 0.01 } },
  'a-share': {
    instrument: { code: '600519.SH', name: '贵州茅台', market: 'SH', type: 'stock' },
    prices: { price: 120, volatility: 0.045, tickSize: 0.01 },
    limitPct: 0.1,
  },
  tiny: { instrument: coin('DUST/USDT', 'Dust'), prices: { price: 1e-8 } },
  huge: { instrument: coin('BTC/JPY', 'Bitcoin'), prices: { price: 1e7, tickSize: 1 } },
  negative: {
    instrument: { code: 'SC2612.INE', name: 'Crude oil', market: 'FUTURES', type: 'futures' },
    prices: { price: -37, volatility: 0.01, tickSize: 0.1 },
  },
  flat: { instrument: coin('USDC/USDT', 'USD Coin'), prices: { price: 1, volatility: 0 } },
} satisfies Record<string, Sample>

export type SampleName = keyof typeof SAMPLES
