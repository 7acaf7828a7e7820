/*
 * Turns an answer of a run into a section, and supplies the pieces that the slide layout draws
 * too. The answer's rich text takes two ways: paragraphs go through `filledParagraphs` to
 * `RichTextView`, while table values become sortable cells through `cellOf` and end in a
 * `FoldedTable`. `AnswerSection` works out first whether there is anything to read, since that
 * decides where the notes stand and how loud they are. The pieces return null when they have
 * nothing to show, so callers place them without a check.
 */
import { useMemo, type ReactNode } from 'react'
import { EMPTY_VALUE, type AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import type { ReviewRichText, ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'
import { AnswerNote } from './AnswerNote.tsx'
import { answerNotes } from './answerNotes.ts'
import { AnswerViews } from './AnswerViews.tsx'
import { FoldedTable } from './FoldedTable.tsx'
import { isNumericText, richTextCell, richTextPlain } from './richText.ts'
import { RichTextView } from './RichTextView.tsx'
import './answers.css'

export interface AnswerProps {
  answer: ReviewRunAnswer
  /** The names of the prompts that it answers, where several make one page. */
  answers?: readonly string[]
  /** Absent while the canvas runs. */
  onRerun?: (() => void) | undefined
}

/** One answer of a run, from top to bottom. */
export function AnswerSection({ answer, from, answers, onRerun }: AnswerProps & { from: number | null }) {
  const { t } = useI18n()
  const { title, mode, picks, table, views, by } = answer
  const paragraphs = filledParagraphs(answer)
  // Views don't count here, so the notes of an answer that has just charts come above them at full
  // strength. `picks` counts even when it is an empty list: a filter that kept nothing has still
  // answered.
  const hasContent = paragraphs.length > 0 || Boolean(table?.rows.length) || picks !== null
  const notes = <AnswerNotes answer={answer} onRerun={onRerun} />
  return (
    <section className="canvas-answer" aria-label={title}>
      <h3 className="canvas-answer__meta">
        {title && <span>{title}</span>}
        <WrittenBy by={by} />
        {mode === 'filter' && <Badge>{t('aiCanvasResult.answer.byFilter')}</Badge>}
      </h3>
      <Covers names={answers} />
      <MemberLead answer={answer} />
      {mode === 'filter' && picks && <Picks answer={answer} picks={picks} from={from} />}
      {paragraphs.map((paragraph, index) => (
        <p key={index} className={index === 0 ? 'canvas-answer__lead' : undefined}>
          <RichTextView value={paragraph} />
        </p>
      ))}
      <AnswerTable answer={answer} />
      {!hasContent && notes}
      <AnswerViews views={views} />
      {hasContent && <div className="canvas-answer__quiet">{notes}</div>}
    </section>
  )
}

/**
 * Blankness is judged on the text with its facts filled in. Dropping blank paragraphs before they
 * are numbered matters to `AnswerSection`, which styles index 0 as the lead.
 */
export function filledParagraphs({ paragraphs }: Pick<ReviewRunAnswer, 'paragraphs'>): ReviewRichText[] {
  return paragraphs.filter((paragraph) => richTextPlain(paragraph).trim() !== '')
}

export function WrittenBy({ by }: Pick<ReviewRunAnswer, 'by'>) {
  const { t } = useI18n()
  return <Badge>{t(by === 'member' ? 'aiCanvasResult.answer.byMember' : 'aiCanvasResult.answer.byPlatform')}</Badge>
}

/** Only a model's words are told as such. */
export function MemberLead({ answer: { by, isByModel = true } }: Pick<AnswerProps, 'answer'>) {
  // The hook runs before the early return, because React needs the same hooks in the same order on
  // each render.
  const { t } = useI18n()
  if (by !== 'member' || !isByModel) return null
  return <p className="canvas-answer__note">{t('aiCanvasResult.answer.memberLead')}</p>
}

export function Covers({ names = [] }: { names?: readonly string[] | undefined }) {
  const { t } = useI18n()
  if (names.length === 0) return null
  return (
    <p className="canvas-answer__note">
      {t('aiCanvasResult.answer.covers', { names: names.join(t('aiCanvasResult.answer.coversSep')) })}
    </p>
  )
}

export function AnswerNotes({ answer, onRerun }: Pick<AnswerProps, 'answer' | 'onRerun'>): ReactNode {
  const { t } = useI18n()
  // The text can serve as the key because `answerNotes` returns each text once.
  return answerNotes(answer, t).map((note) => <AnswerNote key={note.text} note={note} onRerun={onRerun} />)
}

export function AnswerTable({ answer: { table, title } }: Pick<AnswerProps, 'answer'>) {
  const { t } = useI18n()
  // Every row is rebuilt to the length of `columns`, so a row with too few cells is filled up with
  // placeholders and one with too many is cut. That is what makes the `row[index]!` below hold.
  const shown = useMemo(() => {
    if (!table || table.rows.length === 0) return undefined
    const rows = table.rows.map(({ cells }) => table.columns.map((_, index) => cellOf(cells[index])))
    return {
      columns: table.columns.map((label, index) => {
        // The first column stays text even if it holds figures. Another column is numeric only if
        // all its cells are: "3%", "5 days" and a placeholder pass, but a single "n/a" turns the
        // whole column into wrapping text.
        const numeric = index > 0 && rows.every((row) => isFigure(row[index]!))
        return { key: String(index), label, numeric, wrap: !numeric }
      }),
      rows,
    }
  }, [table])
  if (!shown) return null
  return <FoldedTable {...shown} label={title} moreLabel={(n) => t('aiCanvasResult.list.moreRows', { n, count: n })} />
}

/**
 * A placeholder counts as a figure, so a gap doesn't cost a column its numeric look. A column of
 * nothing but gaps is therefore numeric as well.
 */
function isFigure({ text, sortValue }: AnswerCell): boolean {
  return text === EMPTY_VALUE || typeof sortValue === 'number' || isNumericText(text)
}

/**
 * A missing value becomes the placeholder with a null `sortValue`, which keeps it apart from a
 * real zero. `RunListSection` fills its cells through this as well.
 */
export function cellOf(value: ReviewRichText | null | undefined): AnswerCell {
  return value ? richTextCell(value) : { text: EMPTY_VALUE, sortValue: null }
}

interface PicksProps {
  answer: ReviewRunAnswer
  picks: NonNullable<ReviewRunAnswer['picks']>
  /**
   * How many stocks went into the filter, or null when the caller can't tell.
   */
  from: number | null
}

/** The stocks that a filtering prompt has kept, and why. */
function Picks({ answer: { kept, removed }, picks, from }: PicksProps) {
  const { t } = useI18n()
  const unjudged = picks.filter(({ reason }) => reason === null).length
  // The caller's number wins, even when it is 0. Without it, kept 12 and removed 30 give 42. If
  // either is null, the picks themselves are counted, and the lead then names the same number
  // twice.
  const entered = from ?? (kept !== null && removed !== null ? kept + removed : picks.length)
  return (
    <>
      {unjudged > 0 && <p className="canvas-answer__note">{t('aiCanvasResult.answer.unjudged', { n: unjudged })}</p>}
      <p className="canvas-answer__lead">{t('aiCanvasResult.answer.picksLead', { from: entered, n: picks.length })}</p>
      <ul className="canvas-answer__picks">
        {picks.map(({ symbol, name, reason }) => (
          <li key={symbol}>
            <b>{name}</b> <span className="canvas-muted">{symbol}</span>
            {' · '}
            {reason ?? <span className="canvas-muted">{t('aiCanvasResult.answer.noReason')}</span>}
          </li>
        ))}
      </ul>
    </>
  )
}
