/*
 * Draws the decoration of the podium: scattered confetti and a wreath in the colours of a medal.
 * The wreath is computed, with branch placing pairs of leaves along an arc and a mirrored second
 * call closing the other side.
 */
import { useId } from 'react'
import type { HonorTone } from '#features/training-hub/model/honors.ts'
import { HONOR_TONES } from '#features/training-hub/honors/badgeArt.ts'
import { leaf } from '#features/training-hub/honors/badgeShapes.ts'

const VIEW = 100
const LEAVES_PER_BRANCH = 7
const RADIUS = 42
const FIRST_ANGLE = 62
const ANGLE_STEP = 19

/** Fixed pieces in the colours of the medals: place and size in per cent of the stage, angle in degrees. */
const CONFETTI: readonly { x: number; y: number; angle: number; tone: HonorTone }[] = [
  { x: 10, y: 18, angle: 20, tone: 'gold' },
  { x: 17, y: 9, angle: -30, tone: 'bronze' },
  { x: 20.5, y: 31, angle: 15, tone: 'bronze' },
  { x: 14.5, y: 48, angle: 70, tone: 'silver' },
  { x: 34, y: 14, angle: 50, tone: 'silver' },
  { x: 39, y: 8, angle: 80, tone: 'silver' },
  { x: 37.5, y: 33, angle: -15, tone: 'bronze' },
  { x: 42, y: 50, angle: 25, tone: 'silver' },
  { x: 59, y: 48, angle: -50, tone: 'gold' },
  { x: 61.5, y: 9, angle: 30, tone: 'silver' },
  { x: 63, y: 32, angle: 75, tone: 'silver' },
  { x: 73, y: 11, angle: -40, tone: 'bronze' },
  { x: 81, y: 27, angle: 40, tone: 'silver' },
  { x: 86, y: 45, angle: 10, tone: 'bronze' },
  { x: 90.5, y: 22, angle: 65, tone: 'silver' },
]

/**
 * Pieces are keyed by x, so no two entries of CONFETTI may share that value.
 */
export function Confetti() {
  return (
    <div className="podium__confetti" aria-hidden>
      {CONFETTI.map(({ x, y, angle, tone }) => (
        <i key={x} style={{ left: `${x}%`, top: `${y}%`, rotate: `${angle}deg`, background: HONOR_TONES[tone].mid }} />
      ))}
    </div>
  )
}

/** Two branches of leaves around a picture. */
export function Wreath({ tone }: { tone: HonorTone }) {
  // Ids hold for the whole document. With a fixed one, several wreaths would all take the gradient
  // of the first.
  const gradient = useId()
  const { light, mid, dark } = HONOR_TONES[tone]
  return (
    <svg className="podium__wreath" viewBox={`0 0 ${VIEW} ${VIEW}`} aria-hidden focusable="false">
      <defs>
        <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor={light} />
          <stop offset="0.5" stopColor={mid} />
          <stop offset="1" stopColor={dark} />
        </linearGradient>
      </defs>
      <path d={branch() + branch({ mirrored: true })} fill={`url(#${gradient})`} />
    </svg>
  )
}

/** From the bottom upwards. Leaves alternate between the outer and the inner side. */
function branch({ mirrored = false } = {}): string {
  return Array.from({ length: LEAVES_PER_BRANCH }, (_, index) => {
    // Runs from 62 down to -52 degrees. As y grows downwards in SVG, the first leaves sit low at
    // about (69.7, 87.1) and the last high at about (75.9, 16.9).
    const angle = FIRST_ANGLE - ANGLE_STEP * index
    const radians = (angle * Math.PI) / 180
    const [x, y] = [VIEW / 2 + RADIUS * Math.cos(radians), VIEW / 2 + RADIUS * Math.sin(radians)]
    return [-28, 24]
      .map((lean) => {
        // Angle minus 90 is the tangent towards the top. At 62 degrees that is -28, and the two
        // leans turn it to -56 and -4.
        const direction = angle - 90 + lean
        // Reflects at the vertical middle line: x 69.7 becomes 30.3, and a direction of -56
        // becomes 236.
        return mirrored ? leaf(VIEW - x, y, 180 - direction, 13, 4) : leaf(x, y, direction, 13, 4)
      })
      .join('')
  }).join('')
}
