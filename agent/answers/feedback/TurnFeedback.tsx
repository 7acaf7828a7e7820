/*
 * Collects a rating or a report on an answer, and beside it offers to keep the question as a
 * skill. Thumbs up is sent at once, while thumbs down and the flag open one shared form, which
 * always rates down. Both ways end in `send`, which takes over the stored feedback, passes it to
 * keepFeedback from the context and thanks the user. The form's entries live in the form and are
 * gone once it closes; sending and error are held by the parent.
 */
import { Bookmark, Flag, ThumbsDown, ThumbsUp, X } from 'lucide-react'
import { use, useEffect, useEffectEvent, useRef, useState } from 'react'
import { ActionRunnerContext } from '#agent/actions/running/ActionRunnerContext.ts'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { openSkillEditor } from '#agent/skills/editor/skillEditor.ts'
import { reusableQuestionOf } from '#agent/skills/reusableQuestions.ts'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { deriveShortTitle } from '#agent/skills/savedTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { TurnFeedback as Feedback } from '#packages/core/agent/conversations.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { claimFeedbackInvite, INVITE_AGE_MS, recordSkillRepeat } from './repeats.ts'
import './TurnFeedback.css'

/**
 * Sent as they are, and also the ends of the keys under `chartAgent.feedback.reason`, so a new one
 * needs a translation. FeedbackForm names 'compliance' itself as the first choice for a report.
 */
const REASONS = ['wrong_figures', 'off_topic', 'unclear', 'incomplete', 'compliance']
const MAX_COMMENT = 500

/** What the user thinks of an answer. It stays on this machine, and the form says so. */
export function TurnFeedback({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  const downRef = useRef<HTMLButtonElement>(null)
  // Outside an ActionRunnerContext this is undefined, and the feedback is still sent and shown
  // here.
  const keepFeedback = use(ActionRunnerContext)?.keepFeedback
  const [given, setGiven] = useStateOf(turn.feedback, turn.feedback)
  // Undefined means closed. `isReport` remembers which button opened the form, and so how it
  // starts.
  const [form, setForm] = useState<{ isReport: boolean }>()
  const [isSending, setSending] = useState(false)
  const [error, setError] = useState('')
  // The order of the conditions matters: the invitation is claimed only for a recent answer
  // without feedback, so others don't use up a claim. A date that can't be parsed gives NaN, which
  // is never smaller than the limit, and so no invitation. As an initializer it isn't run again on
  // later renders.
  const [isInvited, setInvited] = useState(() => {
    const isYoung = Date.now() - Date.parse(turn.createdAt) < INVITE_AGE_MS
    return !turn.feedback && isYoung && claimFeedbackInvite(turn.id)
  })
  // An effect event, so the effect can read `isInvited` and `t` without listing them, and a change
  // of language doesn't announce the invitation again.
  const tellInvitation = useEffectEvent(() => isInvited && announceToAgent(t('agentCards.feedbackInvite.prompt')))
  // `void` discards the result, since React would take a returned value for a cleanup function.
  useEffect(() => void tellInvitation(), [])

  /** It goes on when the panel is closed meanwhile. */
  async function send(feedback: Feedback): Promise<void> {
    setSending(true)
    try {
      // If the reply brings no feedback, what was sent is taken as stored.
      const { feedback: stored = feedback } = await chartAgentApi.feedback(turn.id, feedback)
      setGiven(stored)
      // Lets the owner of the turn take over the feedback too, since `given` is known only to this
      // component.
      keepFeedback?.(turn, stored)
      setForm(undefined)
      const thanks = t(feedback.report ? 'chartAgent.feedback.reported' : 'chartAgent.feedback.thanks')
      announceToAgent(thanks)
      notify.success(thanks)
    } catch {
      // The form can show the failure only if the feedback was sent from it and the buttons are
      // still mounted; the ref is null after unmounting. Otherwise, as for a thumbs up, a toast
      // tells it.
      if (form && downRef.current) setError(t('chartAgent.feedback.failed'))
      else notify.warning(t('chartAgent.feedback.failed'))
    } finally {
      setSending(false)
    }
  }
  const openForm = (isReport: boolean) => {
    // Removes the failure of an earlier attempt, which would otherwise greet the user in a newly
    // opened form.
    setError('')
    // Either button closes a form that is open, whichever of them opened it.
    setForm(form ? undefined : { isReport })
  }
  return (
    <>
      <SaveSkillFromTurn turn={turn} />
      <span role="group" aria-label={t('chartAgent.feedback.aria')} className="turn-feedback">
        <IconButton
          size="sm"
          icon={<Icon icon={ThumbsUp} size="sm" />}
          aria-label={t('chartAgent.feedback.up')}
          aria-pressed={given?.rating === 'up'}
          disabled={isSending}
          onClick={() => void send({ rating: 'up' })}
        />
        <IconButton
          ref={downRef}
          size="sm"
          icon={<Icon icon={ThumbsDown} size="sm" />}
          aria-label={t('chartAgent.feedback.down')}
          aria-pressed={given?.rating === 'down'}
          disabled={isSending}
          onClick={() => openForm(false)}
        />
        <IconButton
          size="sm"
          icon={<Icon icon={Flag} size="sm" />}
          aria-label={t('chartAgent.feedback.report')}
          aria-pressed={given?.report === true}
          disabled={isSending}
          onClick={() => openForm(true)}
        />
      </span>
      {isInvited && !given && !form && (
        <span className="turn-feedback__invite">
          {t('agentCards.feedbackInvite.prompt')}
          <IconButton
            size="xs"
            icon={<Icon icon={X} size="sm" />}
            aria-label={t('agentCards.feedbackInvite.dismiss')}
            title={t('agentCards.feedbackInvite.dismiss')}
            onClick={() => setInvited(false)}
          />
        </span>
      )}
      {form && (
        <DropdownPortal
          anchorRef={downRef}
          isOpen
          onClose={() => setForm(undefined)}
          role="dialog"
          autoFocus
          className="ks-popover"
          placement="top-start"
          ariaLabel={t('chartAgent.feedback.formTitle')}
        >
          <FeedbackForm
            given={given}
            isReport={form.isReport}
            isSending={isSending}
            error={error}
            onSend={(feedback) => void send(feedback)}
            onCancel={() => setForm(undefined)}
          />
        </DropdownPortal>
      )}
    </>
  )
}

interface FeedbackFormProps {
  /**
   * The feedback given before, from which the form takes its first reasons and the state of the
   * report box.
   */
  given: Feedback | undefined
  isReport: boolean
  isSending: boolean
  error: string
  onSend: (feedback: Feedback) => void
  onCancel: () => void
}

function FeedbackForm({ given, isReport, isSending, error, onSend, onCancel }: FeedbackFormProps) {
  const { t } = useI18n()
  // Reasons are carried over only from an earlier thumbs down. After a thumbs up the form starts
  // without them.
  const earlier = given?.rating === 'down' ? (given.reasons ?? []) : []
  // A report without earlier reasons starts with 'compliance' ticked. If 'unclear' was given
  // before, the form starts with that alone, even when opened by the flag.
  const [reasons, setReasons] = useState(earlier.length === 0 && isReport ? ['compliance'] : earlier)
  // An earlier report keeps the box ticked when the form is opened by thumbs down. From then on
  // the box decides, not the button: it sets the title, the submit text and what is sent.
  const [report, setReport] = useState(isReport || given?.report === true)
  // Starts empty even if feedback was given before, so an earlier comment isn't shown again.
  const [comment, setComment] = useState('')
  // Optional fields are left out rather than sent empty: a comment of spaces alone is trimmed to
  // nothing and dropped, and `report` is present only when true. Reasons are sent even as an empty
  // list.
  const submit = () => {
    const text = comment.trim()
    onSend({ rating: 'down', reasons, ...(text && { comment: text }), ...(report && { report }) })
  }
  return (
    <div className="turn-feedback__form">
      <h4>{t(report ? 'chartAgent.feedback.reportTitle' : 'chartAgent.feedback.formTitle')}</h4>
      <div role="group" aria-label={t('chartAgent.feedback.reasonsAria')}>
        {REASONS.map((reason) => (
          <Checkbox
            key={reason}
            size="sm"
            label={t(`chartAgent.feedback.reason.${reason}`)}
            checked={reasons.includes(reason)}
            onChange={({ target }) =>
              setReasons(target.checked ? [...reasons, reason] : reasons.filter((other) => other !== reason))
            }
          />
        ))}
      </div>
      <Textarea
        fullWidth
        rows={2}
        aria-label={t('chartAgent.feedback.comment')}
        placeholder={t('chartAgent.feedback.commentPlaceholder')}
        maxLength={MAX_COMMENT}
        value={comment}
        onChange={(event) => setComment(event.target.value)}
      />
      <Checkbox
        size="sm"
        label={t('chartAgent.feedback.reportCheck')}
        checked={report}
        onChange={({ target }) => setReport(target.checked)}
      />
      <p>{t('chartAgent.feedback.notice')}</p>
      {error && (
        <p role="alert" data-tone="error">
          {error}
        </p>
      )}
      <div className="turn-feedback__buttons">
        <Button size="sm" variant="ghost" onClick={onCancel}>
          {t('chartAgent.common.cancel')}
        </Button>
        <Button size="sm" variant="secondary" disabled={isSending} onClick={submit}>
          {t(report ? 'chartAgent.feedback.submitReport' : 'chartAgent.feedback.submit')}
        </Button>
      </div>
    </div>
  )
}

/** A question that comes again and again is worth keeping. */
function SaveSkillFromTurn({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Only a completed answer that wasn't stopped can yield a question. The empty string stands for
  // none and hides the whole offer.
  const text = turn.status !== 'completed' || turn.stopped ? '' : reusableQuestionOf(turn, nameOf)
  // Counting has an effect outside this component, so it sits in the initializer: later renders
  // reuse the number instead of counting the same turn again.
  const [count] = useState(() => (text ? recordSkillRepeat(text, turn.id) : undefined))
  // Compares the exact text, so the offer disappears as soon as the skill is in the store, and
  // returns if it is removed or its text edited.
  const isSaved = useSkillsStore((state) => state.skills.some((skill) => skill.text === text))
  if (!text || isSaved) return null
  const save = () => openSkillEditor({ name: deriveShortTitle(text), text })
  const label = t('agentCards.skills.saveFromTurn')
  // Without a count a plain icon is enough. With one, the number of repeats is told beside a
  // button with a text.
  return count === undefined ? (
    <IconButton size="sm" icon={<Icon icon={Bookmark} size="sm" />} aria-label={label} title={label} onClick={save} />
  ) : (
    <span className="turn-feedback__repeat">
      {t('agentCards.skills.repeat', { count })}
      <Button size="xs" variant="ghost" onClick={save}>
        {label}
      </Button>
    </span>
  )
}
