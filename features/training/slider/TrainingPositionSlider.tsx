/*
 * Sets up the shared slider for a share from 0 to 100 percent, and words the value for the bubble
 * and screen readers unless the caller does.
 */
import { TrainingSlider, type TrainingSliderProps } from './TrainingSlider.tsx'

const SCALE = { min: 0, max: 100 }
const TICKS = [0, 25, 50, 75, 100]

type TrainingPositionSliderProps = Omit<
  TrainingSliderProps,
  'scale' | 'origin' | 'ticks' | 'tickLabel' | 'ariaValueText'
> & { ariaValueText?: string }

/** Chooses how much of the account a position takes, in percent. */
export function TrainingPositionSlider(props: TrainingPositionSliderProps) {
  // With a range from 20 and a value of 50, the fill runs from 20 to 50.
  const { value, range = SCALE, ariaValueText = `${value}%`, bubbleText = `${value}%` } = props
  return (
    <TrainingSlider
      {...props}
      scale={SCALE}
      origin={Math.min(value, range.min)}
      ticks={TICKS}
      tickLabel={(tick) => `${tick}%`}
      ariaValueText={ariaValueText}
      bubbleText={bubbleText}
    />
  )
}
