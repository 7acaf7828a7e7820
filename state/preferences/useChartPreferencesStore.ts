import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'

const KLINE_ADJUSTMENTS = ['qfq', 'hfq', 'none'] as const

export type KlineAdjust = (typeof KLINE_ADJUSTMENTS)[number]

interface ChartPreferences {
  /** How prices before a dividend or split are shown: adjusted forward, backward, or not at all. */
  klineAdjust: KlineAdjust
  /** Whether charts include the bars before and after regular trading hours. */
  showPrepostBars: boolean
}

interface ChartPreferencesState extends ChartPreferences {
  setKlineAdjust: (adjustment: KlineAdjust) => void
  setShowPrepostBars: (isShown: boolean) => void
}

const DEFAULTS: ChartPreferences = { klineAdjust: 'qfq', showPrepostBars: false }

/** The choices that decide which bars are asked for. They follow the account. */
export const useChartPreferencesStore = create<ChartPreferencesState>()(
  persist(
    (set, get) => ({
      ...DEFAULTS,
      setKlineAdjust(klineAdjust) {
        if (klineAdjust !== get().klineAdjust) set({ klineAdjust })
      },
      setShowPrepostBars(showPrepostBars) {
        if (showPrepostBars !== get().showPrepostBars) set({ showPrepostBars })
      },
    }),
    {
      ...userStoreOptions<ChartPreferences>('settings-storage'),
      partialize: ({ klineAdjust, showPrepostBars }) => ({ klineAdjust, showPrepostBars }),
      merge: (stored, state) => ({ ...state, ...readPreferences(stored) }),
    },
  ),
)

registerUserStore(useChartPreferencesStore)

function readPreferences(stored: unknown): ChartPreferences {
  const { klineAdjust, showPrepostBars } = isRecord(stored) ? stored : {}
  return {
    klineAdjust: KLINE_ADJUSTMENTS.find((adjustment) => adjustment === klineAdjust) ?? DEFAULTS.klineAdjust,
    showPrepostBars: showPrepostBars === true,
  }
}
