/*
 * Lists the lessons of the basics category as plain rows, which pair an id and a difficulty with
 * the component that draws the lesson. The rows hold the component itself, not a rendered element,
 * so nothing is drawn when this module loads. None of these rows names a detector.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  BalanceScaleDiagram,
  CandlePartsDiagram,
  EntryExitLinesDiagram,
  IntradayChartDiagram,
  MarketCycleDiagram,
  PositionSizingDiagram,
  PriceLevelBarsDiagram,
  PriceVolumeGridDiagram,
  RiskRewardDiagram,
  SupportResistanceDiagram,
  TrendTypesDiagram,
} from './diagrams.tsx'

/**
 * The rows take this by shorthand, so the constant has to keep the name of the row's field.
 */
const category = 'basics'

/**
 * The order is set by hand and doesn't follow difficulty: an easy lesson stands between two medium
 * ones.
 */
export const BASICS_LESSONS: readonly LessonRow[] = [
  { id: 'candle-parts', category, difficulty: 'easy', Diagram: CandlePartsDiagram },
  { id: 'trend-types', category, difficulty: 'easy', Diagram: TrendTypesDiagram },
  { id: 'support-resistance', category, difficulty: 'easy', Diagram: SupportResistanceDiagram },
  { id: 'balance', category, difficulty: 'easy', Diagram: BalanceScaleDiagram },
  { id: 'price-volume', category, difficulty: 'medium', Diagram: PriceVolumeGridDiagram },
  { id: 'volume-levels', category, difficulty: 'medium', Diagram: PriceLevelBarsDiagram },
  { id: 'intraday-chart', category, difficulty: 'easy', Diagram: IntradayChartDiagram },
  { id: 'exit-lines', category, difficulty: 'medium', Diagram: EntryExitLinesDiagram },
  { id: 'position-sizing', category, difficulty: 'medium', Diagram: PositionSizingDiagram },
  { id: 'risk-reward', category, difficulty: 'easy', Diagram: RiskRewardDiagram },
  { id: 'market-cycle', category, difficulty: 'hard', Diagram: MarketCycleDiagram },
]
