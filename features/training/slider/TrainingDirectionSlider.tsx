import type { Direction } from '#features/training/quick/quickMoves.ts'
import { TrainingSlider, type TrainingSliderProps } from './TrainingSlider.tsx'

const SCALE = { min: -100, max: 100 }
const TICKS = [-100, -50, 0, 50, 100]

interface TrainingDirectionSliderProps extends Pick<TrainingSliderProps, 'ariaLabel' | 'ariaValueText' | 'disabled'> {
  value: Direction
  onChange: (value: Direction) => void
  /** What is held now. */
  current: Direction
  tickLabel: (tick: Direction) => string
}

/** Chooses a position, from a whole account short over none to a whole account long. */
export function TrainingDirectionSlider(props: TrainingDirectionSliderProps) {
  return <TrainingSlider {...props} scale={SCALE} origin={0} ticks={TICKS} />
}
