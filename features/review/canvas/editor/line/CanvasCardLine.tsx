/*
 * Lays out the blocks of a canvas as cards in rows, with connectors between them and a slot for
 * adding at the end. The measured width of the line gives the cards per row and their width, from
 * which the rows are cut on each render. The blocks, the selection and the open picker belong to
 * the owner: cards and buttons only call back, and the new props redraw the line. What is kept
 * here is the line's element and a note of the last move, which lets the focus follow the moved
 * card. While the canvas runs, the tools and plus buttons are gone and the steps show instead.
 */
import { Check, ChevronLeft, ChevronRight, Plus, TriangleAlert } from 'lucide-react'
import { useLayoutEffect, useRef, useState, type CSSProperties, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import { blockLine, blockName } from '#features/review/canvas/blockTexts.ts'
import { useFieldCatalog } from '#features/review/canvas/editor/fields/useFieldCatalog.ts'
import { findCanvasGap, isSource, sectorOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { CanvasProblem, ReviewCanvasLibrary, ReviewRunStep } from '#packages/core/canvas/ReviewCanvas.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { CARD_GAP, layoutCardLine } from './layoutCardLine.ts'
import './CanvasCardLine.css'

export interface CardStep {
  status: ReviewRunStep['status']
  text: string
}

interface CanvasCardLineProps {
  blocks: readonly CanvasBlock[]
  library: ReviewCanvasLibrary
  problems: readonly CanvasProblem[]
  selected: string | null
  /** The canvas is running, and nothing can be changed. */
  running: boolean
  steps: ReadonlyMap<string, CardStep>
  /** The block whose step is running. */
  current: string | null
  /** How many stocks enter each block. */
  counts: readonly (number | null)[]
  /** Which of the counts belong to older blocks. */
  countsStale: readonly boolean[]
  /** The block that keeps the canvas from running. */
  problemUid: string | null
  /** Where the picker is open. */
  plusAt: number | null
  /**
   * One node serves the whole line, and the anchor whose index equals `plusAt` shows it.
   */
  picker: ReactNode
  /**
   * No further block fits. The plus buttons between the cards then disappear, and the one at the
   * end stays as a disabled button that tells the limit.
   */
  full: boolean
  onSelect: (uid: string) => void
  onRemove: (uid: string) => void
  onMove: (from: number, to: number) => void
  /** Null closes the picker. */
  onPlus: (index: number | null) => void
}

/**
 * Left is towards the start of the line, even where that means the end of the row above.
 */
type Direction = 'left' | 'right'

/** The blocks, and the buttons that add one between them or at the end. */
const partsAsOneStop = asOneStop('.canvas-block, .canvas-connector__plus, .canvas-line__append', {
  orientation: 'horizontal',
})

/** The blocks of a canvas, in rows like the words of a sentence. */
export function CanvasCardLine(props: CanvasCardLineProps) {
  const { blocks, running, current } = props
  const { t } = useI18n()
  // Kept as state and not as a ref, so that the component renders again once the element exists
  // and the measuring and the effects below receive it.
  const [line, setLine] = useState<HTMLElement | null>(null)
  // While nothing runs, one more slot follows the blocks, for the button that appends.
  const slots = blocks.length + (running ? 0 : 1)
  // The cards keep their places while the canvas runs, though nothing can be added then.
  const layoutOf = ({ width }: { width: number }) => layoutCardLine(width, blocks.length + 1)
  const cardsPerRow = useBoxFact(line, (box) => layoutOf(box).cardsPerRow)
  const cardWidth = useBoxFact(line, (box) => layoutOf(box).cardWidth)
  // The catalog is needed only to describe filters and sorts, so a line without either doesn't
  // load it. Until it arrives, `blockLine` is given undefined.
  const { catalog } = useFieldCatalog(blocks.some(({ kind }) => kind === 'filter' || kind === 'sort'))
  // Written just before `onMove` and read by the layout effect after the blocks have changed. A
  // ref is enough, as nothing drawn depends on it.
  const moved = useRef<{ uid: string; direction: Direction }>(undefined)

  // Gives the focus back to a card that was moved. Rows are keyed by their position, so a card
  // that crosses into another row is mounted anew and would lose it.
  useLayoutEffect(() => {
    const { uid, direction } = moved.current ?? {}
    // Cleared on each run, so that a later change of the blocks doesn't pull the focus back to
    // this card.
    moved.current = undefined
    const card = uid && line?.querySelector(`[data-uid="${CSS.escape(uid)}"]`)
    if (!card) return
    const other = direction === 'left' ? 'right' : 'left'
    // The same button is preferred, so that it can be pressed repeatedly. A card that has reached
    // the first place it may take has its left button disabled, and the right one gets the focus;
    // the card's body is the last resort.
    const target =
      card.querySelector<HTMLElement>(`[data-move="${direction}"]:enabled`) ??
      card.querySelector<HTMLElement>(`[data-move="${other}"]:enabled`) ??
      card.querySelector<HTMLElement>('.canvas-block__body')
    target?.focus({ preventScroll: true })
  }, [line, blocks])
  useLayoutEffect(() => {
    // With `nearest`, a card that is already in full view doesn't scroll.
    if (current) line?.querySelector(`[data-uid="${CSS.escape(current)}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [line, current])

  const rows: number[][] = []
  // Four blocks and the append slot at three per row give [0, 1, 2] and [3, 4]. Only the last row
  // can be short. `cardsPerRow` must be at least 1, or the loop would not end.
  for (let slot = 0; slot < slots; slot += cardsPerRow) {
    rows.push(Array.from({ length: Math.min(cardsPerRow, slots - slot) }, (_, index) => slot + index))
  }
  const move = (index: number, direction: Direction) => {
    // The uid is noted and not the index, because the index is another one after the move.
    moved.current = { uid: blocks[index]!.uid, direction }
    props.onMove(index, index + (direction === 'left' ? -1 : 1))
  }
  return (
    <div
      ref={useMergedRef(setLine, partsAsOneStop)}
      role="group"
      aria-label={t('aiCanvasEdit.line.aria')}
      className="canvas-line"
      style={{ '--card-width': `${cardWidth}px`, '--card-gap': `${CARD_GAP}px` } as CSSProperties}
    >
      {rows.map((row, rowIndex) => (
        <div key={rowIndex} className="canvas-line__row">
          {rowIndex > 0 && (
            <Connector
              {...props}
              index={row[0]!}
              wrapWidth={(rows[rowIndex - 1]!.length - 1) * (cardWidth + CARD_GAP) + 1}
            />
          )}
          {row.map((index, place) => {
            // Undefined for the slot after the last block, which then becomes the append slot.
            const block = blocks[index]
            return (
              <div key={block?.uid ?? 'append'} className="canvas-line__slot">
                {place > 0 && <Connector {...props} index={index} />}
                {block ? (
                  <BlockCard
                    {...props}
                    block={block}
                    index={index}
                    text={blockLine(t, props.library, catalog, block)}
                    onMove={(direction) => move(index, direction)}
                  />
                ) : (
                  <AppendSlot {...props} />
                )}
              </div>
            )
          })}
        </div>
      ))}
    </div>
  )
}

interface ConnectorProps extends CanvasCardLineProps {
  /** Of the slot that it leads to. */
  index: number
  /** For one that leads to the next row: from the last card's middle to the first one's. */
  wrapWidth?: number
}

function Connector(props: ConnectorProps) {
  // `wrapWidth` is set only for a connector that begins a row. It spans the steps between the
  // middles of the previous row's cards: three cards of 200 px with gaps of 40 px give 2 × 240 + 1
  // = 481 px.
  const { blocks, index, wrapWidth, counts, countsStale, running, full, steps } = props
  const { t } = useI18n()
  // The connector to the append slot is mere decoration: it is hidden from screen readers and has
  // neither a count nor a plus button.
  const leadsToBlock = index < blocks.length
  // A missing count becomes null and is not drawn, whereas zero is a real count and is shown.
  const count = leadsToBlock ? (counts[index] ?? null) : null
  // Lit once the block before it is done, whatever the state of the block it leads to.
  const isLit = steps.get(blocks[index - 1]?.uid ?? '')?.status === 'done'
  return (
    <div
      className={wrapWidth === undefined ? 'canvas-connector' : 'canvas-connector canvas-connector--wrap'}
      data-lit={isLit || undefined}
      aria-hidden={!leadsToBlock || undefined}
      style={wrapWidth === undefined ? undefined : ({ '--wrap-width': `${wrapWidth}px` } as CSSProperties)}
    >
      {count !== null && (
        <span className="canvas-connector__count" data-stale={(countsStale[index] && !running) || undefined}>
          {t('aiCanvasEdit.line.count', { n: formatCount(count) })}
        </span>
      )}
      {leadsToBlock && !running && !full && (
        <PlusAnchor {...props} index={index}>
          {(button) => (
            <IconButton
              {...button}
              size="xs"
              className="canvas-connector__plus"
              icon={<Icon icon={Plus} size="sm" />}
              aria-label={t('aiCanvasEdit.line.insertHere')}
              title={t('aiCanvasEdit.line.insertHere')}
            />
          )}
        </PlusAnchor>
      )}
    </div>
  )
}

interface PlusButtonProps {
  ref: React.RefObject<HTMLButtonElement | null>
  'aria-expanded': boolean
  onClick: () => void
}

interface PlusAnchorProps extends Pick<CanvasCardLineProps, 'plusAt' | 'picker' | 'onPlus'> {
  index: number
  children: (button: PlusButtonProps) => ReactNode
}

/** A button that opens the picker at its place. */
function PlusAnchor({ index, plusAt, picker, onPlus, children }: PlusAnchorProps) {
  const ref = useRef<HTMLButtonElement>(null)
  const { t } = useI18n()
  // The open place is held by the owner as a single index, so opening one picker closes another.
  // Pressing the button of the open one reports null, which closes it.
  const isOpen = plusAt === index
  return (
    <>
      {children({ ref, 'aria-expanded': isOpen, onClick: () => onPlus(isOpen ? null : index) })}
      <DropdownPortal
        anchorRef={ref}
        isOpen={isOpen}
        onClose={() => onPlus(null)}
        className="ks-menu"
        placement="bottom"
        ariaLabel={t('aiCanvasEdit.line.append')}
        autoFocus
      >
        {picker}
      </DropdownPortal>
    </>
  )
}

function AppendSlot(props: CanvasCardLineProps) {
  const { blocks, full, library } = props
  const { t } = useI18n()
  return (
    <PlusAnchor {...props} index={blocks.length}>
      {(button) => (
        <Button
          {...button}
          variant="ghost"
          className="canvas-line__append"
          disabled={full}
          icon={!full && <Icon icon={Plus} />}
        >
          {full ? t('aiCanvasEdit.line.full', { n: library.limits.blocks }) : t('aiCanvasEdit.line.append')}
        </Button>
      )}
    </PlusAnchor>
  )
}

interface BlockCardProps extends Omit<CanvasCardLineProps, 'onMove'> {
  block: CanvasBlock
  index: number
  text: string
  onMove: (direction: Direction) => void
}

function BlockCard(props: BlockCardProps) {
  const { block, blocks, index, text, problems, selected, running, steps, problemUid, onSelect, onRemove } = props
  const { t } = useI18n()
  const { uid } = block
  const name = blockName(t, block)
  // A card shows only the first problem reported for its block.
  const problem = problems.find((one) => one.uid === uid)
  const step = steps.get(uid)
  // The selection isn't shown during a run, which also hides the move buttons, though a click on
  // the card still calls `onSelect`.
  const isSelected = selected === uid && !running
  // A source at the front keeps its place. With a source and three more blocks, indexes 1 to 3 can
  // move: left is disabled at 1 and right at 3.
  const firstMovable = isSource(blocks[0]) ? 1 : 0
  const canMove = isSelected && index >= firstMovable
  return (
    <div
      className="canvas-block"
      data-uid={uid}
      data-status={step?.status}
      data-selected={isSelected || undefined}
      data-problem={(problemUid === uid && !running) || undefined}
    >
      <button
        type="button"
        className="canvas-block__body"
        aria-current={isSelected || undefined}
        onClick={() => onSelect(uid)}
      >
        <span className="canvas-block__name">
          <span>{String(index + 1).padStart(2, '0')}</span> {name}
          {problem && (
            <span role="img" aria-label={problem.text} title={problem.text} className="canvas-block__problem">
              <Icon icon={TriangleAlert} size="sm" aria-hidden />
            </span>
          )}
        </span>
        <span className="canvas-block__text" data-warning={isUnfinished(block) || undefined}>
          {text}
        </span>
        {step && <StepLine step={step} />}
      </button>
      {!running && (
        <span className="canvas-block__tools">
          {canMove && (
            <>
              <MoveButton {...props} name={name} direction="left" disabled={index === firstMovable} />
              <MoveButton {...props} name={name} direction="right" disabled={index === blocks.length - 1} />
            </>
          )}
          {!isSource(block) && (
            <IconButton
              size="xs"
              icon={<CloseIcon size="sm" />}
              aria-label={t('aiCanvasEdit.line.remove', { name })}
              title={t('aiCanvasEdit.line.remove', { name })}
              onClick={() => onRemove(uid)}
            />
          )}
        </span>
      )}
    </div>
  )
}

interface MoveButtonProps extends Pick<BlockCardProps, 'onMove'> {
  name: string
  direction: Direction
  disabled: boolean
}

/**
 * `data-move` is what the line looks for when it returns the focus after a move, so it must match
 * the direction names used there.
 */
function MoveButton({ name, direction, disabled, onMove }: MoveButtonProps) {
  const { t } = useI18n()
  const key = direction === 'left' ? 'moveLeft' : 'moveRight'
  return (
    <Tooltip content={t(`aiCanvasEdit.line.${key}`)}>
      <IconButton
        size="xs"
        data-move={direction}
        icon={<Icon icon={direction === 'left' ? ChevronLeft : ChevronRight} size="sm" />}
        aria-label={t(`aiCanvasEdit.line.${key}Aria`, { name })}
        disabled={disabled}
        {...(!disabled && { onClick: () => onMove(direction) })}
      />
    </Tooltip>
  )
}

/**
 * The icons are hidden from screen readers because the text beside them is always present. The
 * progress bar exists only while the step runs.
 */
function StepLine({ step: { status, text } }: { step: CardStep }) {
  return (
    <span className="canvas-block__step">
      {status === 'done' && <Icon icon={Check} size="sm" aria-hidden />}
      {status === 'failed' && <Icon icon={TriangleAlert} size="sm" aria-hidden />}
      <span>{text}</span>
      {status === 'running' && <span role="progressbar" aria-label={text} className="canvas-block__progress" />}
    </span>
  )
}

/** Its line says what is missing. */
function isUnfinished(block: CanvasBlock): boolean {
  // A sector block is judged by whether `sectorOf` finds a sector in it, before the general test
  // is reached.
  if (block.kind === 'sector') return !sectorOf(block)
  // The block is examined in a list of its own, so its neighbours have no influence. A gap counts
  // only if it carries this block's uid; one that names no block, or another, doesn't mark the
  // card.
  return findCanvasGap([block])?.uid === block.uid
}
