/*
 * Ties each lesson on price and volume to its drawing and, where there is one, to the function
 * that looks for the pattern. The drawings and detectors are handed over as references; nothing is
 * rendered or run here. Six rows carry a detector, two offer an action instead, and two have the
 * drawing alone.
 */
import type { LessonRow } from '#features/education/lessons/Lesson.ts'
import {
  detectHeavyFallLightRebound,
  detectHeavyRiseLightPullback,
  detectLowVolumeBreakout,
  detectRecordVolumeExtremes,
  detectVolumeBuildUp,
  detectVolumeTopDivergence,
} from './detectors.ts'
import {
  HeavyFallLightReboundDiagram,
  HeavyRiseLightPullbackDiagram,
  LowVolumeBreakoutDiagram,
  OpeningAuctionVolumeDiagram,
  PercentBandsDiagram,
  RecordVolumeExtremesDiagram,
  VolumeAverageDiagram,
  VolumeBuildUpDiagram,
  VolumeProfileLessonDiagram,
  VolumeTopDivergenceDiagram,
} from './diagrams.tsx'

/**
 * Matches the name under which the drawings fetch their texts.
 */
const category = 'volumeAnalysis'
/**
 * For the lessons without a detector whose subject can be tried out by way of an indicator.
 */
const tryAction = 'indicator:open-picker'

/**
 * Ids have to stay unique within the list.
 */
export const VOLUME_ANALYSIS_LESSONS: readonly LessonRow[] = [
  {
    id: 'heavy-rise',
    category,
    difficulty: 'easy',
    Diagram: HeavyRiseLightPullbackDiagram,
    detect: detectHeavyRiseLightPullback,
  },
  {
    id: 'heavy-fall',
    category,
    difficulty: 'easy',
    Diagram: HeavyFallLightReboundDiagram,
    detect: detectHeavyFallLightRebound,
  },
  {
    id: 'record-volume',
    category,
    difficulty: 'medium',
    Diagram: RecordVolumeExtremesDiagram,
    detect: detectRecordVolumeExtremes,
  },
  {
    id: 'volume-divergence',
    category,
    difficulty: 'medium',
    Diagram: VolumeTopDivergenceDiagram,
    detect: detectVolumeTopDivergence,
  },
  { id: 'volume-build-up', category, difficulty: 'medium', Diagram: VolumeBuildUpDiagram, detect: detectVolumeBuildUp },
  {
    id: 'thin-breakout',
    category,
    difficulty: 'hard',
    Diagram: LowVolumeBreakoutDiagram,
    detect: detectLowVolumeBreakout,
  },
  { id: 'volume-average', category, difficulty: 'easy', Diagram: VolumeAverageDiagram, tryAction },
  { id: 'point-of-control', category, difficulty: 'medium', Diagram: VolumeProfileLessonDiagram, tryAction },
  { id: 'turnover-rate', category, difficulty: 'easy', Diagram: PercentBandsDiagram },
  { id: 'opening-auction', category, difficulty: 'medium', Diagram: OpeningAuctionVolumeDiagram },
]
