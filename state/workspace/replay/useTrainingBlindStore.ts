import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** A training question hides the instrument of its chart, and all dates. */
export interface TrainingBlind {
  active: boolean
  questionNo: number
  /** The time of the bar at which the question was asked. */
  anchorTime: number | null
  chartIndex: number
  symbolCode: string
}

interface TrainingBlindState {
  trainingBlind: TrainingBlind | null
  /** The question while it is shown openly. */
  revealedBlind: TrainingBlind | null
  /** What the revealed question was about. The chart goes on showing the bars of the question's own symbol. */
  revealedInstrument: StockInfo | null
  setTrainingBlind: (blind: Partial<TrainingBlind>) => void
  clearTrainingBlind: () => void
  revealTrainingBlind: (instrument: StockInfo) => void
  concealTrainingBlind: () => void
}

const NOTHING_HIDDEN: TrainingBlind = { active: false, questionNo: 0, anchorTime: null, chartIndex: 0, symbolCode: '' }

const NOT_REVEALED = { revealedBlind: null, revealedInstrument: null }

export const useTrainingBlindStore = create<TrainingBlindState>((set, get) => ({
  trainingBlind: null,
  ...NOT_REVEALED,
  setTrainingBlind: (blind) =>
    set({ trainingBlind: { ...NOTHING_HIDDEN, ...get().trainingBlind, ...blind }, ...NOT_REVEALED }),
  clearTrainingBlind: () => set({ trainingBlind: null, ...NOT_REVEALED }),
  revealTrainingBlind(revealedInstrument) {
    const { trainingBlind } = get()
    if (trainingBlind) set({ trainingBlind: null, revealedBlind: trainingBlind, revealedInstrument })
  },
  concealTrainingBlind() {
    const { revealedBlind } = get()
    if (revealedBlind) set({ trainingBlind: revealedBlind, ...NOT_REVEALED })
  },
}))

onStartFresh(() => useTrainingBlindStore.getState().clearTrainingBlind())

/** The question that hides this chart's instrument. */
export function blindQuestionOf(chartIndex: number): TrainingBlind | null {
  const { trainingBlind } = useTrainingBlindStore.getState()
  return trainingBlind?.active && trainingBlind.chartIndex === chartIndex ? trainingBlind : null
}

export function useIsBlindChart(chartIndex: number): boolean {
  return useTrainingBlindStore(() => blindQuestionOf(chartIndex) !== null)
}

export function blindQuestionLabel(questionNo: number): string {
  return t('renderUi.canvas.blindQuestion', { n: questionNo })
}

/**
 * How a chart names its instrument, which everything that follows the chart asks. A blind question has its number in
 * place of both texts.
 */
export function useChartInstrumentTitle(chartIndex: number) {
  useI18n()
  const { titleOf } = useInstrumentNames()
  const questionNo = useTrainingBlindStore(() => blindQuestionOf(chartIndex)?.questionNo)
  const revealed = useTrainingBlindStore(({ revealedBlind, revealedInstrument }) =>
    revealedBlind?.chartIndex === chartIndex ? revealedInstrument : null,
  )
  return (symbol: StockInfo) =>
    questionNo === undefined ? titleOf(revealed ?? symbol) : { title: blindQuestionLabel(questionNo), subtitle: '' }
}
