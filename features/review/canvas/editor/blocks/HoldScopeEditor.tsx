/*
 * Sums up the holdings as a source, opens the panel that records them, and lets a checkbox choose
 * between the groups 'hold' and 'withHold'. The count comes from the workspace store and the day
 * from a request of its own, which is repeated once the panel reports a confirmation.
 */
import { useCallback, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { holdingDayApi } from '#features/holdings/recording/holdingDayApi.ts'
import { HoldingsPanel } from '#features/holdings/view/HoldingsPanel.tsx'
import { dayLabel } from '#features/review/canvas/runTimes.ts'
import { groupOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

interface HoldScopeEditorProps {
  block: CanvasBlock
  onParams: (params: CanvasBlock['params']) => void
}

/** The holdings as the source of a canvas, and the way to bring them up to date. */
export function HoldScopeEditor({ block, onParams }: HoldScopeEditorProps) {
  const { t } = useI18n()
  const [isRecording, setRecording] = useState(false)
  // Holdings marked as deleted can still be in the store, so they are left out here along with
  // those that aren't active.
  const n = useReviewWorkspaceStore(
    ({ holdings }) => holdings.filter(({ deletedAt, status }) => !deletedAt && status === 'active').length,
  )
  // The empty dependency list keeps the request function the same from render to render.
  const { value, reload } = useAnswer(useCallback(() => holdingDayApi.getHoldingDayCurrent(), []))
  // Undefined until the answer is there, and also if no day was confirmed yet. Both cases show the
  // summary without a day.
  const day = value?.lastConfirmed?.day
  return (
    <>
      <p>
        {day ? t('aiCanvasEdit.hold.summary', { n, day: dayLabel(day) }) : t('aiCanvasEdit.hold.summaryNoDay', { n })}
      </p>
      <div>
        <Button variant="primary" data-first-field onClick={() => setRecording(true)}>
          {t('aiCanvasEdit.hold.record')}
        </Button>
      </div>
      <p className="canvas-muted">{t('aiCanvasEdit.hold.dragHint')}</p>
      <Checkbox
        label={t('aiCanvasEdit.hold.withWatch')}
        checked={groupOf(block) !== 'hold'}
        onChange={({ target }) => onParams({ ...block.params, g: target.checked ? 'withHold' : 'hold' })}
      />
      {isRecording && <HoldingsPanel startRecording onClose={() => setRecording(false)} onConfirmed={reload} />}
    </>
  )
}
