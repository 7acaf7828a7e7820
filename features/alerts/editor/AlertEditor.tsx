/*
 * Shows the dialog in which an alert is created or edited, and saves what was entered.
 * `AlertEditor` owns the draft, the channel form and the saving flag, and decides whether closing
 * has to ask first. `Editor` draws them and sends each edit back up as a patch, so validation,
 * texts and counts are worked out anew from the draft at each render. Saving runs in a fixed
 * order: show the problems, seal and store the channels, save the draft, close, and only then
 * report how it went.
 */
import { ChevronRight } from 'lucide-react'
import { useEffect, useState, type FormEvent } from 'react'
import { flushSync } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { askToDiscardChanges } from '#app/kit/dialog/confirm/askToDiscardChanges.ts'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogCloseButton, DialogFooter, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { DateInput, HALF_TYPED_DATE } from '#app/kit/form/field/DateInput.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { notify, queuedToast } from '#app/kit/toast/notify.ts'
import { buildAlertNotificationSettings } from '#features/alerts/delivery/channelConfig.ts'
import { ChannelFields } from '#features/alerts/delivery/ChannelFields.tsx'
import {
  channelProblem,
  showAlertApiError,
  useAlertChannelSettings,
  type AlertChannelSettings,
} from '#features/alerts/delivery/channelForm.ts'
import { askForNotifications } from '#features/alerts/delivery/notificationPermission.ts'
import { deliveryChannelsText } from '#features/alerts/list/ruleStatus.ts'
import { priceDecimalsOf } from '#features/alerts/rules/alertInstrument.ts'
import { refusalOf } from '#features/alerts/rules/syncStatus.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useShownQuote } from '#market-data/quotes/useShownQuote.ts'
import { ALERT_FREQUENCIES } from '#packages/core/alerts/Alert.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { MAX_ALERT_NAME_LENGTH } from '#packages/core/wire/alerts.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'
import { AlertConditionPicker } from './AlertConditionPicker.tsx'
import { hasEnded, useAlertEditing } from './alertEditing.ts'
import {
  alertsOf,
  expiryOf,
  openDraft,
  saveDraft,
  summarizePicks,
  timeframesOf,
  type AlertDraft,
  type EditorRequest,
} from './alertDraft.ts'
import { AlertPickedList } from './AlertPickedList.tsx'
import { priceEntry } from './catalog.ts'
import { ISSUE_MESSAGES, validateAlertPicks } from './conditionForms.ts'
import { Choice, Field } from './pickEditors.tsx'
import './AlertEditor.css'

/**
 * In minutes. `Options` adds the draft's own cooldown when it is not among them.
 */
const COOLDOWN_MINUTES = [1, 5, 15, 60, 240, 1440]
const SHORT_TIMEFRAMES = ['1m', '5m']
/**
 * Ties the submit button in the footer, which lies outside the form, to the form. The searches for
 * a field to focus use it too.
 */
const FORM_ID = 'alert-editor-form'

interface DraftProps {
  draft: AlertDraft
  /**
   * Merges the patch into the draft of the current render, so fields that change together belong
   * in one patch.
   */
  change: (patch: Partial<AlertDraft>) => void
}

export function AlertEditor({ request, onClose }: { request: EditorRequest; onClose: () => void }) {
  const { t } = useI18n()
  // `getState` serves as the initializer, so it runs once and the component does not subscribe to
  // the store. `typed` stays the same object for as long as the dialog is mounted.
  const [{ typed }] = useState(useAlertEditing.getState)
  // A draft left in `typed` is taken up again together with the state it was opened in, so its
  // earlier edits still count as changes. Without one the request is opened, which may yield no
  // draft; the dialog then says that the alert can't be edited.
  const [opened] = useState(() => typed.opened ?? openDraft(request))
  const [draft, setDraft] = useState(typed.draft ?? opened)
  // Writes into the store's object itself, so a later mount that finds the same object resumes
  // here. `void` matters: `Object.assign` returns the object, and React accepts only a function or
  // undefined from an effect.
  useEffect(() => void Object.assign(typed, { opened, draft }), [typed, opened, draft])
  const channels = useAlertChannelSettings(opened?.edited?.notificationSettings)
  // The channel form as it was at the first render, kept for comparison. Its starting values may
  // come from the user's last choice, so there is no fixed blank form to compare with.
  const [openedForm] = useState(channels.form)
  const hasNewChannels = !isSameStoredValue(channels.form, openedForm)
  const isChanged = !isSameStoredValue(draft, opened) || hasNewChannels
  const [isSaving, setSaving] = useState(false)

  async function close(): Promise<void> {
    // What is being saved can't be taken back any more.
    if (isSaving) return
    const question = { title: t('alertsPanel.unsaved'), confirmText: t('configUi.indicator.editor.discard') }
    // An unchanged draft closes without a question. Otherwise `onClose` runs only if the user
    // agrees to discard.
    if (!isChanged || (await askToDiscardChanges(question))) onClose()
  }

  return (
    <Dialog open onOpenChange={close}>
      <DialogPortal>
        <DialogContent size={draft ? 'lg' : 'sm'} fillsNarrowWindow={!!draft} className={draft && 'alert-editor'}>
          {opened && draft ? (
            <Editor
              opened={opened}
              draft={draft}
              change={(patch) => setDraft({ ...draft, ...patch })}
              channels={channels}
              isChanged={isChanged}
              hasNewChannels={hasNewChannels}
              isSaving={isSaving}
              setSaving={setSaving}
              onCancel={() => void close()}
              onClose={onClose}
            />
          ) : (
            <>
              <DialogHeader>
                <DialogTitle>{t('alertsPanel.edit')}</DialogTitle>
                <DialogCloseButton />
              </DialogHeader>
              <DialogBody>{t('panelExtras.alertCreate.notEditable')}</DialogBody>
            </>
          )}
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

interface EditorProps extends DraftProps {
  /**
   * The draft before the user's edits. Validation and saving both compare against it, so it must
   * not follow `draft`.
   */
  opened: AlertDraft
  channels: AlertChannelSettings
  isChanged: boolean
  hasNewChannels: boolean
  isSaving: boolean
  setSaving: (isSaving: boolean) => void
  /** Asks first when there are changes. */
  onCancel: () => void
  /**
   * Closes at once, without a question. It is for when the draft is saved or deliberately
   * discarded.
   */
  onClose: () => void
}

function Editor({ isChanged, hasNewChannels, isSaving, setSaving, onCancel, onClose, ...subject }: EditorProps) {
  const { opened, draft, change, channels } = subject
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const { edited, stock, mode, picks, timeframe } = draft
  const quote = useShownQuote(stock)
  // Set by the first attempt to save and not taken back. Until then, entries that are merely
  // missing are not marked as errors.
  const [hasTried, setTried] = useState(false)
  const [showsChannels, setShowsChannels] = useState(false)
  const { form } = channels
  const decimals = priceDecimalsOf(stock)
  // A problem with a `uid` belongs to one card; one without concerns the whole set and is shown in
  // the footer.
  const problem = validateAlertPicks(mode, picks, opened.picks)
  const count = alertsOf(draft).length

  // `opened` keeps its identity while the dialog is mounted, so edits don't pull the focus back to
  // the first entry.
  useEffect(() => focusFirstEntry(opened), [opened])

  useUnsavedContent(isChanged, {
    reason: 'alert-editor',
    description: t('alertsPanel.unsaved'),
    save: saveOnLeaving,
    discard: onClose,
  })

  async function saveOnLeaving(): Promise<void> {
    // `save` reports failure as false, but the caller of this callback needs a rejection to know
    // that the content is still unsaved. A card problem is named; a wrong last day or channel gets
    // the general text.
    if (!(await save())) throw new Error(t(problem ? ISSUE_MESSAGES[problem.issue] : 'alertsPanel.unsaved'))
  }

  /** Resolves to whether the alert was saved. When it was not, the form says why. */
  async function save(): Promise<boolean> {
    const hasChannelProblem = channelProblem(form) !== undefined
    // The form says at once what is wrong. A frame later, the focus would be taken from whoever has gone on to a field.
    flushSync(() => {
      setTried(true)
      if (!hasChannelProblem) return
      // `ChannelFields` is rendered only while this section is open. It must be in the document
      // before the search for an invalid field below, or there would be nothing to focus.
      setShowsChannels(true)
      // That a code was sent would stand where the email field says that its address is still unverified.
      channels.dispatch({ type: 'SET_FEEDBACK', feedback: undefined })
    })
    if (problem || lastDayProblem(draft) || hasChannelProblem) {
      // Takes the first invalid field in document order, whichever of the three checks failed. A
      // problem that marks no field leaves the focus where it is.
      document.querySelector<HTMLElement>(`#${FORM_ID} [aria-invalid="true"]`)?.focus()
      return false
    }
    // The form and `saveOnLeaving` can both call this function, and a second run would save the
    // same draft twice.
    if (isSaving) return false
    // Has to stay ahead of the `await` below, since the click no longer counts once the request
    // for the channels is under way.
    if (form.desktopNotification) askForNotifications()
    setSaving(true)
    // For a new alert this also stores the channels as the user's last choice; for an edited one
    // it only normalizes them. The error handler returns nothing, so after a failure `config` is
    // undefined and the dialog stays open with the draft intact.
    const config = await channels.persistChannelConfig().catch(showAlertApiError)
    setSaving(false)
    if (!config) return false
    // These three are not among the fields that `persistChannelConfig` passes on, so they are
    // taken from the form.
    const { desktopNotification, persistent, wechatEnabled } = form
    const notificationSettings = buildAlertNotificationSettings(config, {
      desktopNotification,
      persistent,
      wechatEnabled,
    })
    const ids = saveDraft({ draft, opened, notificationSettings, hasNewChannels })
    onClose()
    // Not awaited: the dialog is gone by then, and a refusal reaches the user as a toast. The true
    // below therefore means that the draft was handed over, not that it was accepted.
    void tellOutcome(ids)
    return true
  }

  async function tellOutcome(ids: string[]): Promise<void> {
    const refusal = await refusalOf(ids)
    // `count` is that of the render in which saving began, so the toast still has it after the
    // dialog has closed.
    if (refusal !== undefined) queuedToast.error(refusal)
    else notify.success(edited ? t('alertsPanel.saved') : t('alertsPanel.created', { count }))
  }

  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    void save()
  }

  // Describes the unsaved form to `deliveryChannelsText`, so the closed section already names the
  // channels as they are being edited. The form has no SMS field, hence the false.
  const rule = {
    notifyEmail: form.emailEnabled,
    notifySMS: false,
    notifyWechat: form.wechatEnabled,
    webhookEnabled: form.webhookEnabled,
  }
  // The picker stands outside the form, so Enter in its search does not save the alert.
  // `noValidate` leaves all checking to `save`, and `inert` blocks edits while it runs. The footer
  // shows a problem only if no card carries it, and holds back 'empty' until the first attempt.
  // The summary needs a valid draft that makes exactly one alert. With no cards the button still
  // counts 1 rather than 0.
  return (
    <>
      <DialogHeader>
        <DialogTitle>
          {edited ? t('alertsPanel.edit') : t('alertsPanel.create')}
          <span className="alert-editor__subject">
            {titleOf(stock).title} {quote?.price.toFixed(decimals)}
          </span>
        </DialogTitle>
        <DialogCloseButton disabled={isSaving} />
      </DialogHeader>
      <DialogBody className="alert-editor__body" inert={isSaving}>
        <AlertConditionPicker
          picks={picks}
          defaultPrice={priceEntry(quote?.price, decimals)}
          onAdd={(pick) => change({ picks: [...picks, pick] })}
        />
        <form id={FORM_ID} className="alert-editor__form" noValidate onSubmit={submit}>
          {!edited && picks.length > 1 && <Mode draft={draft} change={change} />}
          {picks.some(({ type }) => type === 'indicator' || type === 'strategy') && (
            <Timeframe draft={draft} change={change} />
          )}
          <AlertPickedList
            picks={picks}
            stock={stock}
            quote={quote}
            isNew={!edited}
            showsMissing={hasTried}
            onPicksChange={(next) => change({ picks: next })}
          />
          <Options draft={draft} change={change} showsMissing={hasTried} />
          <details open={showsChannels} onToggle={({ currentTarget }) => setShowsChannels(currentTarget.open)}>
            <summary>
              <Icon icon={ChevronRight} size="sm" />
              {t('panelExtras.alertCloud.notifyChannels')}
              <span>{deliveryChannelsText(rule, form.desktopNotification, t)}</span>
            </summary>
            {showsChannels && <ChannelFields {...channels} showsErrors={hasTried} />}
          </details>
        </form>
      </DialogBody>
      <DialogFooter>
        {problem && !problem.uid && (hasTried || problem.issue !== 'empty') ? (
          <ErrorLine className="alert-editor__summary alert-editor__error">
            {t(ISSUE_MESSAGES[problem.issue])}
          </ErrorLine>
        ) : (
          <p className="alert-editor__summary">{!problem && count === 1 && summarizePicks(picks, timeframe)}</p>
        )}
        <Button variant="secondary" disabled={isSaving} onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" form={FORM_ID} variant="primary" loading={isSaving} data-guide-target="alert-create-btn">
          {edited ? t('alertsPanel.saveAndRun') : t('alertsPanel.createCount', { count: Math.max(1, count) })}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * Offered only for a new alert with at least two cards, since a single card has nothing to be
 * combined with.
 */
function Mode({ draft: { mode }, change }: DraftProps) {
  const { t } = useI18n()
  return (
    <div>
      <Segmented
        fullWidth
        aria-label={t('panelExtras.alertCreate.pickerModeAria')}
        options={[
          { value: 'independent', label: t('panelExtras.alertCreate.pickerIndependent') },
          { value: 'combined', label: t('panelExtras.alertCreate.pickerCombined') },
        ]}
        value={mode}
        onChange={(chosen) => change({ mode: chosen })}
      />
      <p className="alert-editor__note">
        {mode === 'combined'
          ? t('panelExtras.alertCreate.pickerCombinedHint')
          : t('panelExtras.alertCreate.pickerIndependentHint')}
      </p>
    </div>
  )
}

/**
 * The draft has one timeframe, shared by its cards. It is asked for only when an indicator or a
 * strategy is among them.
 */
function Timeframe({ draft: { stock, timeframe }, change }: DraftProps) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  return (
    <div>
      <Choice
        label={t('panelExtras.alertCreate.labelTimeframe')}
        values={timeframesOf(stock)}
        labelOf={timeframeLabel}
        value={timeframe}
        onChange={(chosen) => change({ timeframe: chosen })}
      />
      <p className="alert-editor__note">
        {t('panelExtras.alertCreate.pickedBarBasis', { timeframe: timeframeLabel(timeframe) })}
      </p>
      {SHORT_TIMEFRAMES.includes(timeframe) && (
        <p className="alert-editor__note">{t('panelExtras.alertCreate.shortTimeframeHint')}</p>
      )}
    </div>
  )
}

function Options({ draft, change, showsMissing }: DraftProps & { showsMissing: boolean }) {
  const { t } = useI18n()
  const { frequency, cooldownMs, lastDay, message } = draft
  const dayProblem = lastDayProblem(draft)
  // Keeps a cooldown from outside the list selectable: 30 minutes gives 1, 5, 15, 30, 60, 240,
  // 1440, while 5 adds nothing because the set drops duplicates. The comparator is needed, as a
  // plain sort would order the numbers as text and put 15 before 5.
  const cooldowns = [...new Set([...COOLDOWN_MINUTES, cooldownMs / MINUTE_MS])].sort((a, b) => a - b)
  // `Choice` gets the minutes as strings, and they are turned back into milliseconds when one is
  // chosen. A cooldown that is no whole number of minutes makes a fraction, so the product is
  // rounded. From 60 on the label is in hours: 240 reads as 4. With 'once' the cooldown is hidden,
  // but its value stays in the draft.
  return (
    <div className="alert-editor__fields">
      <Choice
        label={t('panelExtras.alertCreate.labelFrequency')}
        values={ALERT_FREQUENCIES}
        labelOf={(value) => t(`panelExtras.alertCreate.frequency.${value}`)}
        value={frequency}
        onChange={(chosen) => change({ frequency: chosen })}
      />
      {frequency !== 'once' && (
        <Choice
          label={t('panelExtras.alertCreate.labelCooldown')}
          values={cooldowns.map(String)}
          labelOf={(minutes) =>
            Number(minutes) < 60
              ? t('panelExtras.alertCreate.minutes', { count: Number(minutes) })
              : t('panelExtras.alertCreate.hours', { count: Number(minutes) / 60 })
          }
          value={String(cooldownMs / MINUTE_MS)}
          onChange={(minutes) => change({ cooldownMs: Math.round(Number(minutes) * MINUTE_MS) })}
        />
      )}
      <DateInput
        fullWidth
        label={t('panelExtras.alertCreate.labelLastDay')}
        max="9999-12-31"
        // Nobody is told so while they are still typing.
        error={dayProblem && (lastDay !== HALF_TYPED_DATE || showsMissing) ? t(dayProblem) : undefined}
        value={lastDay}
        onType={(day) => change({ lastDay: day })}
      />
      <Field isWide label={t('panelExtras.alertCreate.labelMessage')}>
        <Input
          fullWidth
          maxLength={MAX_ALERT_NAME_LENGTH}
          value={message}
          onChange={({ target }) => change({ message: target.value })}
        />
      </Field>
    </div>
  )
}

/** The key of the text that says why the alert can't be saved with this last day. */
function lastDayProblem(draft: AlertDraft): string | undefined {
  // Tested before the expiry is worked out, so an incomplete date gets its own text and is not
  // reported as a day that has passed.
  if (draft.lastDay === HALF_TYPED_DATE) return 'common.dateIncomplete'
  return hasEnded({ expiresAt: expiryOf(draft) }) ? 'panelExtras.alertCreate.issue.lastDay' : undefined
}

/**
 * The last day when it has passed, which keeps the alert from running; otherwise the level of the first card, or else the
 * search. On a touch screen the keyboard would cover the form, but a date has none.
 */
function focusFirstEntry(draft: AlertDraft): void {
  const isOver = hasEnded({ expiresAt: expiryOf(draft) })
  if (!isOver && matchMedia('(pointer: coarse)').matches) return
  // The selectors stand in order of preference, and the first that matches wins: without a card
  // that has an input, the picker's search is taken.
  const field = (isOver ? [`#${FORM_ID} input[type="date"]`] : ['.alert-card input', '.alert-picker input'])
    .map((selector) => document.querySelector<HTMLInputElement>(selector))
    .find(Boolean)
  field?.focus()
  // Typing then replaces the level that is already there. A date input has no selectable text, so
  // for it this does nothing.
  field?.select()
}
