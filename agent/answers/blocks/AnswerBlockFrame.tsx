/*
 * Draws the common frame around the content of an answer's block: a header with title and tools,
 * the content, then captions for notes and sources. What appears depends on what the caller
 * passes: a tool without a handler, an empty list or a missing title leaves no trace. The frame
 * keeps no state and does no copying, exporting or expanding itself; clicks go straight to the
 * caller's handlers.
 */
import { Copy, Download, Maximize2, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import './openButton.css'
import './AnswerBlockFrame.css'

interface AnswerBlockFrameProps {
  /**
   * Only the visible heading. The section's accessible name comes from the label, so a block
   * without a title still has one.
   */
  title?: string | undefined
  /** The accessible name of the block. */
  label: string
  /**
   * Joined into one caption with dots between them.
   */
  notes: readonly string[]
  /**
   * A source with onOpen becomes a button, one without it plain text. The key has to be unique
   * within the list, as React tells the entries apart by it.
   */
  sources: readonly { key: string; label: string; onOpen?: (() => void) | undefined }[]
  /**
   * Leaving out one of these three handlers removes its button.
   */
  onCopy?: (() => void) | undefined
  onExport?: (() => void) | undefined
  onExpand?: (() => void) | undefined
  /** The block has a dialog of its own. */
  expanded?: boolean
  /** The host frames the block already. */
  bare?: boolean
  children: ReactNode
}

/** The title of a block with its tools, and below its content what there is to say about the data. */
export function AnswerBlockFrame(props: AnswerBlockFrameProps) {
  // When both are set, expanded wins over bare for the look.
  const { title, label, notes, sources, onCopy, onExport, onExpand, expanded = false, bare = false, children } = props
  const { t } = useI18n()
  // One handler is enough for a header, even without a title. With none of the four there is no
  // header element, which would otherwise stand empty.
  const hasHeader = [title, onCopy, onExport, onExpand].some(Boolean)
  return (
    <section className="answer-block" data-look={expanded ? 'expanded' : bare ? 'bare' : 'normal'} aria-label={label}>
      {hasHeader && (
        <header className="answer-block__head">
          {title && <h4>{title}</h4>}
          <span className="answer-block__tools">
            <Tool name="expand" icon={Maximize2} onClick={onExpand} />
            <Tool name="exportCsv" icon={Download} onClick={onExport} />
            <Tool name="copy" icon={Copy} onClick={onCopy} />
          </span>
        </header>
      )}
      {children}
      {notes.length > 0 && <p className="answer-caption">{notes.join(' · ')}</p>}
      {sources.length > 0 && (
        <p className="answer-caption answer-block__sources">
          <span>{t('chartAgent.answerBlocks.toolbar.sources')}</span>
          {sources.map(({ key, label: source, onOpen }) =>
            onOpen ? (
              <Tooltip key={key} content={t('chartAgent.answerBlocks.toolbar.sourcesTitle', { label: source })}>
                <Button variant="ghost" size="xs" className="answer-open" onClick={onOpen}>
                  {source}
                </Button>
              </Tooltip>
            ) : (
              <span key={key}>{source}</span>
            ),
          )}
        </p>
      )}
    </section>
  )
}

/**
 * The name completes the translation key, so each new tool needs a text under the toolbar's keys.
 * That text serves as tooltip and as accessible name, since the button shows only an icon.
 */
function Tool({ name, icon, onClick }: { name: string; icon: LucideIcon; onClick: (() => void) | undefined }) {
  const { t } = useI18n()
  // Comes after useI18n, because hooks have to run in the same order on each render, even when a
  // handler appears or goes.
  if (!onClick) return null
  const label = t(`chartAgent.answerBlocks.toolbar.${name}`)
  return (
    <Tooltip content={label}>
      <IconButton size="xs" icon={<Icon icon={icon} size="sm" />} aria-label={label} onClick={onClick} />
    </Tooltip>
  )
}
