import { memo, useMemo, useState } from 'react'
import { useSeenOnce } from '#agent/answers/useSeenOnce.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { ErrorBoundary } from '#app/kit/errors/ErrorBoundary.tsx'
import { AiMarkdown } from '#app/kit/markdown/AiMarkdown.tsx'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { parseAnswerSurface, type SurfaceNode } from '#packages/core/agent/blocks/parseAnswerSurface.ts'
import type { AnswerBlockActions } from './AnswerBlockActions.ts'
import { AnswerBlockFrame } from './AnswerBlockFrame.tsx'
import { answerSurfaceView, type SurfaceContext } from './answerSurfaceView.tsx'
import { serverNoteTexts } from './serverNoteTexts.ts'

type BlockType = AnswerBlock['blockType']

/** The types that show more with more room, and about how high each is in the panel, in CSS px. */
const EXPANDABLE: ReadonlySet<BlockType> = new Set([
  'table',
  'comparison',
  'chart',
  'heatmap',
  'backtest_result',
  'kline_overlay',
])
const EXPECTED_HEIGHT: Record<BlockType, number> = {
  quote_card: 140,
  metric_grid: 80,
  table: 220,
  comparison: 150,
  chart: 250,
  heatmap: 240,
  breadth: 110,
  timeline: 200,
  backtest_result: 380,
  kline_overlay: 280,
}

const NO_ACTIONS: AnswerBlockActions = {}

interface AnswerBlockViewProps {
  block: AnswerBlock
  actions?: AnswerBlockActions
  /** Without a frame, for a host that has one. */
  bare?: boolean
  hideTitle?: boolean
}

/**
 * A table, a chart or another rich part of an answer. What can't be shown gives way to the block's own text. Pass the
 * same `block` and `actions` while they hold the same, since a block is costly to draw.
 */
export const AnswerBlockView = memo(function AnswerBlockView(props: AnswerBlockViewProps) {
  const { ref, isSeen } = useSeenOnce()
  if (isSeen) return <SeenBlock {...props} />
  return <div ref={ref} className="answer-block" style={{ height: EXPECTED_HEIGHT[props.block.blockType] }} />
})

function SeenBlock({ block, actions = NO_ACTIONS, bare = false, hideTitle = false }: AnswerBlockViewProps) {
  const { t } = useI18n()
  const [isExpanded, setIsExpanded] = useState(false)
  const title = block.title || block.sources[0]?.label || t('chartAgent.answerBlocks.untitled')
  const dialogActions = useMemo(() => actionsInDialog(actions, () => setIsExpanded(false)), [actions])
  const content = { block, title }
  return (
    <>
      <FramedBlock
        {...content}
        actions={actions}
        bare={bare}
        hideTitle={hideTitle}
        {...(!bare && EXPANDABLE.has(block.blockType) && { onExpand: () => setIsExpanded(true) })}
      />
      <TitledDialog
        open={isExpanded}
        onOpenChange={setIsExpanded}
        title={title}
        size="xl"
        gradient={false}
        fillsNarrowWindow
      >
        <DialogBody className="answer-block__dialog">
          <FramedBlock {...content} actions={dialogActions} expanded />
        </DialogBody>
      </TitledDialog>
    </>
  )
}

interface FramedBlockProps extends AnswerBlockViewProps {
  actions: AnswerBlockActions
  /** The display title. */
  title: string
  expanded?: boolean
  onExpand?: () => void
}

function FramedBlock({
  block,
  actions,
  title,
  bare = false,
  hideTitle = false,
  expanded = false,
  onExpand,
}: FramedBlockProps) {
  const { t, locale: lang } = useI18n()
  const { a2ui, blockType, sources, note, fallbackText, exportable } = block
  const root = useMemo(() => parseAnswerSurface(a2ui), [a2ui])
  const namesItself = root?.component === 'QuoteCard' && root.quote.name === block.title
  const isExpandable = onExpand !== undefined
  const context = useMemo((): SurfaceContext => {
    const labels = new Map(sources.toReversed().map(({ evidenceId, label }) => [evidenceId, label]))
    return {
      lang,
      t,
      title,
      actions,
      sourceLabel: (evidenceId) => labels.get(evidenceId),
      onlySource: sources.length === 1 ? sources[0]!.label : undefined,
      expanded,
      isExpandable,
    }
  }, [sources, lang, t, title, actions, expanded, isExpandable])

  const { openSource, copy, exportCsv, quietKline } = actions
  // Candles have no table, though answers that were stored long ago offer one.
  const isExportable = exportable && blockType !== 'kline_overlay'
  const shownSources = quietKline && blockType === 'kline_overlay' ? [] : sources
  const fallback = <AiMarkdown content={fallbackText} />
  return (
    <AnswerBlockFrame
      title={root && !expanded && !hideTitle && !namesItself ? block.title : undefined}
      label={t('chartAgent.answerBlocks.aria', { title })}
      notes={root ? serverNoteTexts(block, t) : []}
      sources={shownSources.map(({ evidenceId, label }) => ({
        key: evidenceId,
        label,
        onOpen: openSource && (() => openSource(evidenceId)),
      }))}
      bare={bare && !expanded}
      expanded={expanded}
      onCopy={copy && (() => copy(fallbackText, block))}
      onExport={root && isExportable && exportCsv ? () => exportCsv(block) : undefined}
      onExpand={root ? onExpand : undefined}
    >
      {root ? (
        <>
          <ErrorBoundary fallback={fallback} reportAs={{ source: 'answer_block_render', blockType }}>
            <Surface root={root} context={context} />
          </ErrorBoundary>
          {note && <p className="answer-caption">{note}</p>}
        </>
      ) : (
        fallback
      )}
    </AnswerBlockFrame>
  )
}

/** Its own component, so that a failure while it is put together stays within the boundary around it. */
const Surface = memo(function Surface({ root, context }: { root: SurfaceNode; context: SurfaceContext }) {
  return answerSurfaceView(root, context)
})

/** The sources lie beneath the dialog, and so does the chart. */
function actionsInDialog(actions: AnswerBlockActions, close: () => void): AnswerBlockActions {
  const { openInstrument } = actions
  return {
    ...actions,
    openSource: undefined,
    openInstrument:
      openInstrument &&
      ((instrumentId, name) => {
        close()
        openInstrument(instrumentId, name)
      }),
  }
}
