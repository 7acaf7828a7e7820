import { CircleAlert, Ellipsis, type LucideIcon } from 'lucide-react'
import { useEffect, useState, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import type { ReceiptSync } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionKindFor } from '#agent/actions/kinds/actionKinds.ts'
import type { ActionStatus } from '#agent/actions/kinds/ActionStatus.ts'
import { actionStatusTone } from '#agent/actions/kinds/actionStatusOf.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { TONE_ICONS } from './ActionStatusStrip.tsx'
import type { CardButton, CardError } from './CardButton.ts'
import { countdownText, isSettled, reasonText, stateText, statusBadge, waitsForUser } from './statusTexts.ts'
import { FINAL_WINDOW_MS, useExpiryCountdown } from './useExpiryCountdown.ts'
import './ActionCard.css'

/** What each kind's card gives to the shell that all of them share. */
export interface ActionCardProps {
  /** Names the kind of card, for styles and tests. */
  kind: string
  /** The title, when it isn't the name of the action's type. */
  label?: string
  /** The icon, when it isn't that of the action's type. */
  icon?: LucideIcon
  ariaLabel: string
  status: ActionStatus | undefined
  sync?: ReceiptSync | undefined
  action: AgentAction
  /** The card waits for the user's word. */
  awaiting: boolean
  busy: boolean
  /** What the action does, in one line. */
  summary: string
  /** Stands in its place above details that tell the same. */
  unfoldedSummary?: string | undefined
  error?: CardError | undefined
  notes?: readonly (string | undefined | false)[]
  primary?: CardButton | undefined
  secondary?: CardButton | undefined
  /** Undo, or another step after the end. A folded card keeps it. */
  receiptAction?: CardButton | undefined
  more?: readonly (CardButton | undefined)[]
  forceExpanded?: boolean
  /** What the summary leaves out. */
  children?: ReactNode
}

/**
 * The frame of every action below an answer. While it waits for a click it is an outlined card; otherwise it is one quiet
 * line, whose text opens the details.
 */
export function ActionCard({ error: problem, ...given }: ActionCardProps) {
  const { kind, ariaLabel, sync, action, busy, summary, forceExpanded = false, children } = given
  const { remainingMs, expired } = useExpiryCountdown(given.awaiting ? action.expiresAt : undefined)
  const awaiting = given.awaiting && !expired
  const status: ActionStatus | undefined = expired && given.status ? { ...given.status, kind: 'expired' } : given.status
  // Why a report has not arrived is no problem of the action, and the page goes on trying.
  const error = status?.kind === 'receipt_pending' ? undefined : problem
  const { t } = useI18n()
  const props: ActionCardProps = { ...given, error, awaiting, status }
  if (expired) {
    const notes = [...(given.notes ?? []), t('chartAgent.authority.expired')]
    Object.assign(props, { notes, primary: undefined, secondary: undefined })
  }
  const [isUnfolded, setUnfolded] = useState(false)
  const hasDetails = Boolean(children) || props.notes?.some(Boolean)
  const isFoldable = isSettled(status) && !sync && !error && hasDetails
  const syncText = sync && t(`agentCards.sync.${sync}`)
  useEffect(() => {
    if (syncText) announceToAgent(syncText)
  }, [syncText])
  const errorText = error?.text
  useEffect(() => {
    if (errorText) announceToAgent(errorText, 'assertive')
  }, [errorText])

  const { primary, secondary } = props
  const pressByKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.target !== event.currentTarget || event.nativeEvent.isComposing) return
    const button = event.key === 'Enter' ? primary : event.key === 'Escape' && secondary
    if (!button || button.disabled) return
    event.preventDefault()
    event.stopPropagation()
    button.onClick()
  }
  const badge = status && statusBadge(t, status, sync)
  const state = badge?.state
  if (status && !awaiting && !waitsForUser(status)) {
    const isFolded = isFoldable ? !isUnfolded && !forceExpanded : !error && sync !== 'failed'
    return (
      <section className="action-card" aria-label={ariaLabel} data-kind={kind} data-state={state} tabIndex={-1}>
        <OutcomeLine
          {...props}
          summary={(isFolded ? undefined : props.unfoldedSummary) ?? summary}
          status={status}
          isFolded={isFolded}
          onFold={isFoldable && !forceExpanded ? setUnfolded : undefined}
        />
        {!isFolded && (
          <div className="action-card__details">
            <ActionCardBody {...props} syncText={syncText}>
              {!sync && children}
            </ActionCardBody>
          </div>
        )}
      </section>
    )
  }
  return (
    <section
      className="action-card action-card--open"
      aria-label={ariaLabel}
      aria-busy={busy || undefined}
      data-kind={kind}
      data-state={state}
      tabIndex={awaiting ? 0 : -1}
      {...(awaiting && {
        onKeyDown: pressByKey,
        ...(primary && { 'aria-keyshortcuts': 'Enter Escape' }),
      })}
    >
      <ActionCardHead {...props} badge={badge} remainingMs={awaiting ? remainingMs : undefined} />
      <ActionCardBody {...props} syncText={syncText}>
        {children ?? <p>{summary}</p>}
      </ActionCardBody>
      <ActionCardButtons {...props} />
    </section>
  )
}

interface OutcomeLineProps extends ActionCardProps {
  status: ActionStatus
  isFolded: boolean
  /** Undefined when the card can't fold. */
  onFold: ((isUnfolded: boolean) => void) | undefined
}

/** What has become of the action, with its undo. A press on the text shows the details. */
function OutcomeLine(props: OutcomeLineProps) {
  const { status, summary, isFolded, onFold, receiptAction, primary, busy, more = [] } = props
  const { t } = useI18n()
  const tone = actionStatusTone(status)
  const [state, reason] = [stateText(t, status), reasonText(status)]
  const key = reason ? 'chartAgent.actionStatus.lineWithReason' : 'chartAgent.actionStatus.line'
  const text = status.kind === 'applied' ? summary : t(key, { name: summary, state, reason })
  // While it runs, a "Do it" would stand where the undo is about to come.
  const button = receiptAction ?? (busy && primary?.disabled ? undefined : primary)
  const items = more.filter((item) => item !== undefined)
  return (
    <div className="action-line" data-tone={tone}>
      <Icon className="action-line__icon" icon={TONE_ICONS[tone]} size="sm" />
      {onFold ? (
        <button
          type="button"
          className="action-line__text"
          aria-expanded={!isFolded}
          title={t(isFolded ? 'agentCards.button.details' : 'agentCards.button.collapse')}
          onClick={() => onFold(isFolded)}
        >
          {text}
        </button>
      ) : (
        <span className="action-line__text">{text}</span>
      )}
      {button && <CardActionButton button={button} variant="ghost" />}
      {items.length > 0 && <ActionMoreMenu items={items} label={t('agentCards.button.more')} />}
    </div>
  )
}

interface HeadProps extends ActionCardProps {
  badge: ReturnType<typeof statusBadge> | undefined
  remainingMs: number | undefined
}

function ActionCardHead({ action, label, icon, badge, remainingMs }: HeadProps) {
  const { t } = useI18n()
  const kind = actionKindFor(action.type)
  const shownIcon = icon ?? kind?.icon
  const isUrgent = remainingMs !== undefined && remainingMs <= FINAL_WINDOW_MS
  return (
    <header className="action-card__head">
      {shownIcon && <Icon icon={shownIcon} />}
      <h4 className="action-card__title">{label ?? t(kind?.statusLabelKey ?? 'chartAgent.actionStatus.kind.other')}</h4>
      {badge && (
        <Badge size="sm" tone={badge.tone}>
          {badge.label}
        </Badge>
      )}
      {remainingMs !== undefined && (
        <span className="action-card__countdown" role="timer" aria-live="off" data-urgent={isUrgent || undefined}>
          {isUrgent && <Icon icon={CircleAlert} size="sm" />}
          {countdownText(t, remainingMs)}
        </span>
      )}
    </header>
  )
}

interface BodyProps extends ActionCardProps {
  syncText: string | undefined
}

function ActionCardBody({ children, action, awaiting, notes = [], syncText, error }: BodyProps) {
  return (
    <div className="action-card__body">
      {children}
      <ActionAuthorityQuote action={action} awaiting={awaiting} />
      {notes.map(
        (note) =>
          note && (
            <p key={note} className="action-card__note">
              {note}
            </p>
          ),
      )}
      {syncText && <p className="action-card__note">{syncText}</p>}
      {error && (
        <p className="action-card__error">
          <Icon icon={CircleAlert} size="sm" />
          <span>{error.text}</span>
          {error.action && <CardActionButton button={error.action} variant="ghost" />}
        </p>
      )}
    </div>
  )
}

function ActionCardButtons({ primary, receiptAction, secondary, more = [] }: ActionCardProps) {
  const { t } = useI18n()
  const items = more.filter((item) => item !== undefined)
  if (!primary && !secondary && !receiptAction && items.length === 0) return null
  return (
    <div className="action-card__buttons">
      {primary && <CardActionButton button={primary} variant="primary" />}
      {receiptAction && <CardActionButton button={receiptAction} variant="secondary" />}
      {secondary && <CardActionButton button={secondary} variant="secondary" />}
      {items.length > 0 && <ActionMoreMenu items={items} label={t('agentCards.button.more')} />}
    </div>
  )
}

export function CardActionButton({
  button: { label, ...rest },
  variant,
}: {
  button: CardButton
  variant: 'primary' | 'secondary' | 'ghost'
}) {
  // The button goes with what it starts, so its card takes the focus over.
  const press = ({ currentTarget }: MouseEvent) => {
    currentTarget.closest<HTMLElement>('.action-card')?.focus({ preventScroll: true })
    rest.onClick()
  }
  return (
    <Button size="sm" variant={variant} {...rest} onClick={press}>
      {label}
    </Button>
  )
}

export function ActionMoreMenu({ items, label }: { items: readonly CardButton[]; label: string }) {
  const { button, dropdown } = useDropdown()
  return (
    <>
      <IconButton
        {...button}
        size="sm"
        icon={<Icon icon={Ellipsis} size="sm" />}
        aria-label={label}
        aria-haspopup="menu"
        disabled={items.every(({ disabled }) => disabled)}
      />
      <MenuOrSheet {...dropdown} label={label} placement="bottom-end">
        {items.map((item) => (
          <MenuItem
            key={item.label}
            label={item.label}
            title={item.title}
            disabled={item.disabled}
            onClick={() => {
              dropdown.onClose()
              item.onClick()
            }}
          />
        ))}
      </MenuOrSheet>
    </>
  )
}

/** Why the agent may act: the user's own words, as long as the card waits for one more. */
export function ActionAuthorityQuote({ action, awaiting }: Pick<ActionCardProps, 'action' | 'awaiting'>) {
  const { t } = useI18n()
  const { basis, quote, reasons = [] } = action.authority ?? {}
  if (!awaiting) return null
  const isFollowUp = basis === 'follow_up' || reasons.includes('follow_up_origin')
  const parts = [
    basis === 'follow_up' && t('chartAgent.authority.basis.followUp'),
    isFollowUp && basis !== 'follow_up' && t('agentCards.provenance.shortcut'),
    reasons.includes('negation_hint')
      ? t('agentCards.provenance.negation')
      : quote && !isFollowUp && t('chartAgent.authority.quote', { quote }),
  ].filter(Boolean)
  if (parts.length === 0) return null
  return (
    <p className="action-card__note action-card__quote" title={quote}>
      {parts.join(' · ')}
    </p>
  )
}
