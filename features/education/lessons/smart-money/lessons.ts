/*
 * Lists the lessons on smart money as plain data, one row each: an id, a difficulty, a drawing
 * and, in most rows, a detector. Drawings and detectors are handed over as references, so nothing
 * is drawn or detected while the list is built. The pairing is made by hand, so a new lesson needs
 * its drawing imported here, and its detector too if it has one.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  detectBreakOfStructure,
  detectChangeOfCharacter,
  detectEqualHighsLows,
  detectFairValueGaps,
  detectLiquiditySweeps,
  detectOrderBlocks,
  detectPremiumDiscount,
  detectRetracementZone,
  detectStructureShift,
} from './detectors.ts'
import {
  BreakOfStructureDiagram,
  ChangeOfCharacterDiagram,
  FairValueGapDiagram,
  LiquidityPoolDiagram,
  LiquiditySweepDiagram,
  MarketStructureDiagram,
  MitigationDiagram,
  OrderBlockDiagram,
  PremiumDiscountDiagram,
  RetracementZoneDiagram,
} from './diagrams.tsx'

const category = 'smartMoney'

/**
 * The mitigation row has no detect, so a reader of the rows can't count on one. Some detectors go
 * by another name than the lesson: liquidity-pool uses detectEqualHighsLows, and market-structure
 * uses detectStructureShift.
 */
export const SMART_MONEY_LESSONS: readonly LessonRow[] = [
  {
    id: 'market-structure',
    category,
    difficulty: 'easy',
    Diagram: MarketStructureDiagram,
    detect: detectStructureShift,
  },
  {
    id: 'break-of-structure',
    category,
    difficulty: 'easy',
    Diagram: BreakOfStructureDiagram,
    detect: detectBreakOfStructure,
  },
  {
    id: 'change-of-character',
    category,
    difficulty: 'medium',
    Diagram: ChangeOfCharacterDiagram,
    detect: detectChangeOfCharacter,
  },
  { id: 'order-block', category, difficulty: 'medium', Diagram: OrderBlockDiagram, detect: detectOrderBlocks },
  { id: 'mitigation', category, difficulty: 'hard', Diagram: MitigationDiagram },
  { id: 'fair-value-gap', category, difficulty: 'medium', Diagram: FairValueGapDiagram, detect: detectFairValueGaps },
  { id: 'liquidity-pool', category, difficulty: 'easy', Diagram: LiquidityPoolDiagram, detect: detectEqualHighsLows },
  {
    id: 'liquidity-sweep',
    category,
    difficulty: 'hard',
    Diagram: LiquiditySweepDiagram,
    detect: detectLiquiditySweeps,
  },
  {
    id: 'retracement-zone',
    category,
    difficulty: 'medium',
    Diagram: RetracementZoneDiagram,
    detect: detectRetracementZone,
  },
  {
    id: 'premium-discount',
    category,
    difficulty: 'easy',
    Diagram: PremiumDiscountDiagram,
    detect: detectPremiumDiscount,
  },
]
