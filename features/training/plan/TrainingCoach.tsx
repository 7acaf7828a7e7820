/*
 * Shows a small strip over the chart with the keys that play, step and pan, lit up while they are
 * in use. The strip can be folded, dragged by pointer or moved with the arrow keys, and both its
 * place and its folded state are kept in the device store. Pointer and keys meet in the same
 * function, which clamps the place to the surrounding box, writes it straight to the element's
 * style and remembers it. A resize observer repeats the clamping when the strip or its box changes
 * size.
 */
import { ChevronLeft, ChevronRight, GripVertical } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { getEffectiveShortcut, type CustomShortcuts } from '#packages/core/shortcuts/customShortcuts.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'
import { splitShortcutKeys } from '#state/shortcuts/shortcutHelp.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './TrainingCoach.css'

const PLACE_KEY = 'kestrune.training.coachPos.v1'
const FOLDED_KEY = 'kestrune.training.coachCollapsed.v1'
const MARGIN_PX = 8
/**
 * Pixels moved by one arrow key press; with Shift held the larger step applies.
 */
const KEY_STEP_PX = 8
const LARGE_KEY_STEP_PX = 20

const PAN_ACTIONS = ['REPLAY_STEP_BACKWARD', 'REPLAY_STEP_FORWARD'] as const

/**
 * Directions of one unit, multiplied by the step later. y grows downwards, so ArrowUp is negative.
 * A key that isn't listed gives undefined, which the key handler checks for.
 */
const KEY_MOVES: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** Tells which keys move a question on, and the chart. It can be moved out of the way, and folded. */
export function TrainingCoach({ dock }: { dock: TrainingDock }) {
  const { t } = useI18n()
  const { isPlaying, isSpaceDown, isRightDown } = useStore(dock.playback.view)
  // The selector ignores the state it is handed and reads the getter on the dock; the store only
  // says when to look again.
  const hasNextBar = useStore(dock.view, () => dock.hasNextBar)
  const customShortcuts = useAppStore((state) => state.customShortcuts)
  const playKeys = keysOf('REPLAY_PLAY_PAUSE', customShortcuts)
  // As soon as one of the two pan actions has a custom entry, the keys in force for both are
  // listed. Otherwise the fixed caps for Shift and the arrows stand for the pair. The list can be
  // empty, and then the words after it are left out too.
  const panKeys = PAN_ACTIONS.some((id) => id in customShortcuts)
    ? PAN_ACTIONS.flatMap((id) => keysOf(id, customShortcuts))
    : ['Shift', '←→']
  // Read once, on mount. Anything but '1', a missing entry included, means unfolded.
  const [isFolded, setFolded] = useState(() => deviceStore.get(FOLDED_KEY) === '1')
  const { ref, isDragging, startDrag, moveByKey } = useTrainingCoachDrag()
  const text = (name: string) => t(`miscUi.training.dock.${name}`)
  const fold = () => {
    deviceStore.set(FOLDED_KEY, isFolded ? '0' : '1')
    setFolded(!isFolded)
  }
  return (
    <div ref={ref} className="training-coach" data-dragging={isDragging || undefined} onPointerDown={startDrag}>
      <IconButton
        size="xs"
        className="training-coach__grip"
        icon={<Icon icon={GripVertical} size="sm" />}
        aria-label={text('moveCoach')}
        title={text('moveCoach')}
        onKeyDown={moveByKey}
      />
      {!isFolded && (
        <p role="status" className="training-coach__keys">
          {hasNextBar && (
            <>
              {playKeys.map((key) => (
                <KeyCap key={key} data-lit={isPlaying || (key === 'Space' && isSpaceDown) || undefined}>
                  {key === 'Space' ? text('keySpace') : key}
                </KeyCap>
              ))}{' '}
              {playKeys.length > 0 && text('coachPlay')}
              <KeyCap data-lit={isRightDown || undefined}>→</KeyCap> {text('coachStep')}
            </>
          )}
          {panKeys.map((key, index) => (
            <KeyCap key={index}>{key}</KeyCap>
          ))}{' '}
          {panKeys.length > 0 && text('coachPan')}
        </p>
      )}
      <IconButton
        size="xs"
        icon={<Icon icon={isFolded ? ChevronRight : ChevronLeft} size="sm" />}
        aria-label={text(isFolded ? 'coachExpand' : 'coachCollapse')}
        onClick={fold}
      />
    </div>
  )
}

function keysOf(id: ShortcutId, custom: CustomShortcuts): string[] {
  return splitShortcutKeys(getEffectiveShortcut(id, custom))
}

/**
 * Keeps the place in a ref and in the element's style, so moving the strip causes no render; only
 * the start and end of a drag do.
 */
function useTrainingCoachDrag() {
  const ref = useRef<HTMLDivElement>(null)
  // The place that was asked for, or null while the stylesheet still decides. A resize doesn't
  // overwrite it: with 600 wanted and a strip 200 wide, a box shrinking from 1000 to 500 pushes
  // the strip to 292, and it returns to 600 when the box grows back.
  const wanted = useRef<Point | null>(null)
  const [isDragging, setDragging] = useState(false)
  const drag = usePointerDrag()

  useEffect(() => {
    const coach = ref.current!
    const stored = deviceStore.getRecord(PLACE_KEY)
    // Both numbers must be finite, otherwise the stored place is ignored as a whole.
    if (isFiniteNumber(stored?.['left']) && isFiniteNumber(stored['top'])) {
      place(coach, (wanted.current = { x: stored['left'], y: stored['top'] }))
    }
    let frame = 0
    const watcher = new ResizeObserver(() => {
      // Several size changes before the next frame end in a single placement, and the style is
      // written outside the observer's callback.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => wanted.current && place(coach, wanted.current))
    })
    // Folding changes the width of the strip itself, so it is watched as well as the box around
    // it.
    watcher.observe(coach)
    // left and top are measured from the offset parent, so its size sets the room there is.
    watcher.observe(coach.offsetParent!)
    return () => {
      // A frame still waiting would otherwise place a strip that has been removed.
      cancelAnimationFrame(frame)
      watcher.disconnect()
    }
  }, [])

  /** Only a place that somebody has chosen replaces the one of the stylesheet. */
  const pin = (): Point => wanted.current ?? { x: ref.current!.offsetLeft, y: ref.current!.offsetTop }
  // Remembers the clamped place, not the requested one. The next arrow key therefore starts from
  // the edge where the strip stands, with no hidden overshoot to undo first.
  const moveTo = (point: Point) => (wanted.current = place(ref.current!, point))
  const save = () => {
    const { x, y } = pin()
    // The names left and top must match what the effect reads on mount.
    deviceStore.set(PLACE_KEY, JSON.stringify({ left: Math.round(x), top: Math.round(y) }))
  }

  const startDrag = (event: PointerEvent) => {
    // The whole strip can be dragged, its grip included, but a press on any other button has to
    // remain a click.
    const isOnButton = (event.target as Element).closest('button:not(.training-coach__grip)') !== null
    if (event.button !== 0 || isOnButton) return
    const start = pin()
    setDragging(true)
    drag.start(event, {
      // x and y are added to the place at the start, so they must be the whole way since the
      // press: from 100 and 40, a movement of 30 and -10 leads to 130 and 30.
      onMove: ({ x, y }) => moveTo({ x: start.x + x, y: start.y + y }),
      onEnd() {
        setDragging(false)
        // Stored once at the end, not at each movement.
        save()
      },
    })
  }
  const moveByKey = (event: KeyboardEvent) => {
    const move = KEY_MOVES[event.key]
    // Other keys, such as Tab and Enter, keep their usual effect on the grip.
    if (!move) return
    event.preventDefault()
    // Keeps the arrow from handlers further up the tree, which could take it for a command of
    // their own.
    event.stopPropagation()
    const step = event.shiftKey ? LARGE_KEY_STEP_PX : KEY_STEP_PX
    const { x, y } = pin()
    moveTo({ x: x + move.x * step, y: y + move.y * step })
    save()
  }
  return { ref, isDragging, startDrag, moveByKey }
}

/** Keeps the coach inside the chart. Returns where it stands. */
function place(coach: HTMLElement, { x, y }: Point): Point {
  const room = coach.offsetParent
  // Without a layout there is nothing to clamp against. The point goes back unchanged and no style
  // is written, so a wanted place survives while the strip is hidden.
  if (!room || coach.offsetWidth === 0 || room.clientWidth === 0) return { x, y }
  const keep = (value: number, free: number) => {
    // The margin is given up when there are fewer than 16 free pixels. With 300 free the range is
    // 8 to 292, with 10 free it is 0 to 10, and when the strip is larger than its box only 0
    // remains.
    const margin = free >= 2 * MARGIN_PX ? MARGIN_PX : 0
    return clamp(value, margin, Math.max(0, free) - margin)
  }
  const at = { x: keep(x, room.clientWidth - coach.offsetWidth), y: keep(y, room.clientHeight - coach.offsetHeight) }
  // With top now set, a bottom value from the stylesheet would pull at the box as well, so it is
  // switched off.
  Object.assign(coach.style, { left: `${at.x}px`, top: `${at.y}px`, bottom: 'auto' })
  return at
}
