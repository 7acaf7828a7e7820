/*
 * Lays an answer out as a slide, with the pieces that `AnswerSection` exports. The views are split
 * by slot: "kpi" goes under the headline, "side" after the body, and the rest into the body.
 * `AnswerSlide` prepares the body's parts once, and `bodyOf` only puts them in the order that the
 * layout asks for.
 */
import type { ReactNode } from 'react'
import type { ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'
import {
  AnswerNotes,
  AnswerTable,
  Covers,
  filledParagraphs,
  MemberLead,
  WrittenBy,
  type AnswerProps,
} from './AnswerSection.tsx'
import { AnswerViews } from './AnswerViews.tsx'
import { richTextPlain } from './richText.ts'
import { RichTextView } from './RichTextView.tsx'

/** An answer whose headline says what matters, with its figures laid out around the text. */
export function AnswerSlide({ answer, answers, onRerun }: AnswerProps) {
  const { title, by, views, layout } = answer
  // A headline that reads as blank counts as none. The title then moves into the heading and is
  // left out of the line above, so it doesn't show twice.
  const headline = answer.headline && richTextPlain(answer.headline).trim() ? answer.headline : null
  const paragraphs = filledParagraphs(answer)
  // Defined by exclusion, so a view with any other slot, or none, still lands in the body.
  const main = views.filter(({ slot }) => slot !== 'kpi' && slot !== 'side')
  // Unlike in `AnswerSection`, views count as content here, so a slide of charts alone has quiet
  // notes.
  const hasContent = paragraphs.length > 0 || Boolean(answer.table?.rows.length) || views.length > 0
  // `views` and `points` are false when empty, which `bodyOf` can test. `table` is an element even
  // when it will draw nothing, so its truthiness says nothing about rows.
  const parts = {
    views: main.length > 0 && (
      <div className="canvas-slide__views">
        <AnswerViews views={main} />
      </div>
    ),
    points: paragraphs.length > 0 && (
      <div className="canvas-slide__points">
        {paragraphs.map((paragraph, index) => (
          <p key={index}>
            <RichTextView value={paragraph} />
          </p>
        ))}
      </div>
    ),
    table: <AnswerTable answer={answer} />,
  }
  return (
    <section className="canvas-answer canvas-slide" data-layout={layout} aria-label={title}>
      <div className="canvas-answer__meta">
        {headline && <span>{title}</span>}
        <WrittenBy by={by} />
        <Covers names={answers} />
      </div>
      <MemberLead answer={answer} />
      <h3 className="canvas-answer__lead">{headline ? <RichTextView value={headline} /> : title}</h3>
      <div className="canvas-slide__kpis">
        <AnswerViews views={views.filter(({ slot }) => slot === 'kpi')} />
      </div>
      {bodyOf(layout, parts)}
      <AnswerViews views={views.filter(({ slot }) => slot === 'side')} />
      <div className={hasContent ? 'canvas-answer__quiet' : undefined}>
        <AnswerNotes answer={answer} onRerun={onRerun} />
      </div>
    </section>
  )
}

/** The order of the parts. Any other layout is drawn as "hero". */
function bodyOf(
  layout: ReviewRunAnswer['layout'],
  { views, points, table }: Record<'views' | 'points' | 'table', ReactNode>,
): ReactNode {
  switch (layout) {
    // The wrapper is left out when both sides are empty. With one side it stays and holds that
    // side alone.
    case 'split':
      return (
        <>
          {(views || points) && (
            <div className="canvas-slide__split">
              {views}
              {points}
            </div>
          )}
          {table}
        </>
      )
    // Both put the text before the views; "grid" differs just by the class on the views' wrapper.
    case 'grid':
    case 'text':
      return (
        <>
          {points}
          <div className={layout === 'grid' ? 'canvas-slide__grid' : undefined}>{views}</div>
          {table}
        </>
      )
    default:
      return (
        <>
          {views}
          {points}
          {table}
        </>
      )
  }
}
