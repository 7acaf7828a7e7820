/*
 * Opens a dialog above the composer's anchor in which a screen is composed and then run or sent
 * along with a question. `ScreenLauncher` waits for the catalogue and sizes the dialog, and
 * `Screen` does the work once the catalogue is there. The draft belongs to the parent, while the
 * edited chip, the last failure and the run in progress are local to `Screen`. A run ends in
 * `onResult` or in a failure that is shown, marked on the chips concerned and announced.
 */
import { Check } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { ScreenAnswer, ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import { countConditions, SCREEN_LIMITS, type ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { describeScreenError, FIRST_PAGE_ROWS } from './results/runScreen.ts'
import { ScreenChipEditor } from './ScreenChipEditor.tsx'
import { ScreenHeader } from './editor/ScreenConditionEditor.tsx'
import { useScreenCatalog } from './screenCatalog.ts'
import { buildScreenChips, normalizeScreenSpec, type ScreenChip } from './screenChips.ts'
import { useScreeningOff } from './useScreeningOff.ts'
import './screener.css'

/** Of the launcher from the panel's edges. */
const PANEL_MARGIN_PX = 4

interface ScreenLauncherProps {
  anchorRef: RefObject<HTMLElement | null>
  onClose: () => void
  /** The screen that is being composed. */
  draft: ScreenSpec
  onDraftChange: (spec: ScreenSpec) => void
  /** Something is written in the composer, and the screen can go with it. */
  hasQuestion: boolean
  disabled: boolean
  /**
   * Called for a run that finished without being aborted; failures stay inside the launcher.
   */
  onResult: (answer: ScreenAnswer) => void
  onSendWithQuestion: (spec: ScreenSpec) => void
}

/** Where a screen is put together from templates and conditions, and run. */
export function ScreenLauncher(props: ScreenLauncherProps) {
  const { t } = useI18n()
  const catalog = useScreenCatalog()
  // Screening that is off blocks running and sending, but the draft can still be composed.
  const isOff = useScreeningOff()
  // The ref is still empty on a first render in which the anchor is mounted too, hence the fall
  // back to null.
  const panel = props.anchorRef.current?.closest<HTMLElement>('.agent-panel') ?? null
  // The margin is taken off on both sides below: a panel of 400 px gives a dialog of 392 px.
  const panelWidth = useBoxFact(panel, ({ width }) => width)
  return (
    <DropdownPortal
      isOpen
      anchorRef={props.anchorRef}
      onClose={props.onClose}
      role="dialog"
      className="ks-popover screen-launcher"
      placement="top"
      style={{ width: panelWidth - 2 * PANEL_MARGIN_PX }}
      ariaLabel={t('chartAgentScreen.launcher.dialog')}
      autoFocus
    >
      {catalog.state === 'loading' && <p role="status">{t('chartAgentScreen.launcher.catalogLoading')}</p>}
      {catalog.state === 'error' && (
        <ErrorLine>
          {t('chartAgentScreen.launcher.catalogFailed')}{' '}
          <Button size="sm" onClick={catalog.retry}>
            {t('common.retry')}
          </Button>
        </ErrorLine>
      )}
      {isOff && <p role="status">{t('chartAgentScreen.errors.replayUnavailable')}</p>}
      {catalog.catalog && <Screen {...props} disabled={props.disabled || isOff} catalog={catalog.catalog} />}
    </DropdownPortal>
  )
}

/**
 * `disabled` arrives here with the screening switch already worked in.
 */
function Screen({ catalog, ...props }: ScreenLauncherProps & { catalog: ScreenCatalog }) {
  const { draft, onDraftChange, hasQuestion, disabled, onClose, onResult, onSendWithQuestion } = props
  const { t } = useI18n()
  const [edited, setEdited] = useState<ScreenChip | 'new'>()
  // The text is for the whole screen, and `invalid` holds messages by chip id for
  // `ScreenChipEditor`.
  const [failure, setFailure] = useState<{ text: string; invalid: ReadonlyMap<string, string> }>()
  const [isRunning, setRunning] = useState(false)
  // The controller of the latest run. It is a ref because the async code must see the present one,
  // not the one of the render it started in.
  const run = useRef<AbortController>(undefined)
  // Closing the launcher in the middle of a run aborts it, so no result arrives for a dialog that
  // is gone.
  useEffect(() => () => run.current?.abort(), [])
  const showResult = useEffectEvent(onResult)

  const chips = buildScreenChips(draft, catalog)
  // A failure speaks of the draft that was sent, so any change to the draft clears it.
  const change = (spec: ScreenSpec) => {
    setFailure(undefined)
    onDraftChange(spec)
  }
  // Only a run in progress locks the chips, so that the draft and the chips a failure is matched
  // with stay those that were sent.
  const conditions = (
    <ScreenChipEditor
      spec={draft}
      catalog={catalog}
      edited={edited}
      onEdit={setEdited}
      invalid={failure?.invalid}
      disabled={isRunning}
      onChange={change}
    />
  )
  // The form takes the whole dialog, header and templates included. This return has to stay below
  // the hooks, which must run in the same order on each render.
  if (edited) return conditions

  async function start(): Promise<void> {
    // At most one run counts: a new one aborts the one before.
    run.current?.abort()
    // `own` stays with this call, while `run.current` may move on to a later one. The checks below
    // need both.
    const own = (run.current = new AbortController())
    setRunning(true)
    setFailure(undefined)
    try {
      // Paging is set after the spread, so an offset or limit in the draft gives way and the first
      // page is asked for.
      const answer = await chartAgentApi.runScreen({ ...draft, offset: 0, limit: FIRST_PAGE_ROWS }, own.signal)
      // The answer may come in although the run was aborted meanwhile; it is then dropped.
      if (!own.signal.aborted) showResult(answer)
    } catch (error) {
      // An abort is no failure to tell the user about. The `finally` block still runs after this
      // return.
      if (own.signal.aborted || isAbortError(error)) return
      const described = describeScreenError(error, chips)
      setFailure(described)
      announceToAgent(described.text, 'assertive')
    } finally {
      // If run A was replaced by run B, A ends here with B's controller in the ref and must leave
      // the flag alone, or B would look finished.
      if (run.current === own) setRunning(false)
    }
  }

  // For sending with a question. The run button passes `isRunning` as `loading` instead.
  const isBlocked = disabled || isRunning || chips.length === 0
  return (
    <>
      <ScreenHeader title={t('chartAgentScreen.launcher.dialog')} onClose={onClose} />
      {catalog.templates.length > 0 && (
        <div role="group" aria-label={t('chartAgentScreen.launcher.templates')}>
          <h4>{t('chartAgentScreen.launcher.templates')}</h4>
          {catalog.templates.map(({ id, labelZh, spec }) => {
            // The draft was normalized when it was set, the template was not, so both go through
            // the same step before they are compared. Editing a condition afterwards takes the
            // mark away, as the two then differ.
            const isChosen = isSameJson(normalizeScreenSpec(spec), normalizeScreenSpec(draft))
            return (
              <button
                key={id}
                type="button"
                className="screen-row"
                aria-pressed={isChosen}
                disabled={isRunning}
                onClick={() => change(normalizeScreenSpec({ ...structuredClone(spec), market: catalog.market }))}
              >
                {labelZh}
                {isChosen && <Icon icon={Check} size="sm" />}
              </button>
            )
          })}
        </div>
      )}
      <h4>
        {t('chartAgentScreen.chip.aria')}
        <span>
          {t('chartAgentScreen.launcher.count', {
            count: countConditions(draft.where),
            max: SCREEN_LIMITS.conditions,
          })}
        </span>
      </h4>
      {conditions}
      {failure && <ErrorLine>{failure.text}</ErrorLine>}
      <footer>
        {chips.length > 0 && (
          <Button variant="ghost" disabled={isRunning} onClick={() => change({})}>
            {t('chartAgentScreen.launcher.clear')}
          </Button>
        )}
        {hasQuestion ? (
          <Button
            variant="primary"
            title={t('chartAgentScreen.launcher.sendWithQuestionTitle')}
            disabled={isBlocked}
            onClick={() => onSendWithQuestion(draft)}
          >
            {t('chartAgentScreen.launcher.sendWithQuestion')}
          </Button>
        ) : (
          <Button
            variant="primary"
            title={t('chartAgentScreen.launcher.runTitle')}
            loading={isRunning}
            disabled={disabled || chips.length === 0}
            onClick={() => void start()}
          >
            {t('chartAgentScreen.launcher.run')}
          </Button>
        )}
      </footer>
    </>
  )
}
