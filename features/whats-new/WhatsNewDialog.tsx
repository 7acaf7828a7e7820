/*
 * Shows the release notes as one scrolling list, oldest release at the top, and opens it at the
 * newest. The scrolling element is kept in state and handed down to the cards, because both the
 * first scroll and the read tracking can start only once it exists. Each card watches its own
 * visibility inside that element and writes its key to the stored read state. The badges come from
 * a copy of that state taken at mount, so reading a card does not change its badge while the
 * dialog stays mounted.
 */
import { Check, Lightbulb } from 'lucide-react'
import { useEffect, useLayoutEffect, useState } from 'react'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogBody, DialogDescription, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { useAffiliateAccess, visitAffiliatePage } from '#features/account/affiliate.ts'
import { RELEASES, type ReleaseCard, type UpdateGroup } from './releases.ts'
import { WhatsNewCardMedia } from './WhatsNewCardMedia.tsx'
import { markWhatsNewRead, NEWEST_RELEASE_ID, readWhatsNewState } from './whatsNewStore.ts'
import './WhatsNewDialog.css'

/** A card counts as read once this share of it has been in view. */
const READ_RATIO = 0.5

export function WhatsNewDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  // State and not a plain ref, because setting it renders again and so gives the element to the
  // scroll effect and to the cards.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  // The badges show what was new when the dialog opened, however far the user has read since.
  const [{ readKeys }] = useState(readWhatsNewState)
  // Until the access state is "ready" the affiliate card is left out, and it appears if the state
  // becomes ready while the dialog is open.
  const hasAffiliate = useAffiliateAccess().state === 'ready'
  // A layout effect moves the list before the browser paints, so the user does not see it jump
  // from the oldest release.
  useLayoutEffect(() => {
    const newest = scroller?.lastElementChild
    // With a single release there is no previous sibling, and the list stays at its top.
    if (newest?.previousElementSibling) newest.scrollIntoView()
  }, [scroller])
  // A release id is a plain date, which Date.parse reads as midnight UTC. Formatting it in UTC as
  // well keeps the day from slipping to the one before in zones west of it.
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      size="md"
      fillsNarrowWindow
      className="whats-new"
      title={t('shellUi.whatsNew.title')}
    >
      <DialogDescription className="sr-only">{t('shellUi.whatsNew.description')}</DialogDescription>
      <DialogBody ref={setScroller} role="region" aria-label={t('shellUi.whatsNew.title')}>
        {RELEASES.map(({ id, cards }) => (
          <section key={id} className="whats-new__release">
            <h3>
              {t('shellUi.whatsNew.released', { date: formatDate(Date.parse(id), 'date', { timeZone: 'UTC' }) })}
              {id === NEWEST_RELEASE_ID && <Badge>{t('shellUi.whatsNew.latest')}</Badge>}
            </h3>
            {cards.map((card) => {
              // The release id is part of the key, for example "2026-12-26:drawing", so a card id
              // used in two releases is tracked separately. The key is stored, so renaming either
              // id makes the card unread again.
              const key = `${id}:${card.id}`
              if (card.kind === 'affiliate' && !hasAffiliate) return null
              return (
                <WhatsNewCard
                  key={key}
                  entryKey={key}
                  card={card}
                  wasRead={readKeys.includes(key)}
                  scroller={scroller}
                />
              )
            })}
          </section>
        ))}
      </DialogBody>
      <DialogFooter>
        <Button variant="primary" data-autofocus onClick={onClose}>
          {t('shellUi.whatsNew.done')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

interface WhatsNewCardProps {
  entryKey: string
  card: ReleaseCard
  wasRead: boolean
  scroller: Element | null
}

function WhatsNewCard({ entryKey, card, wasRead, scroller }: WhatsNewCardProps) {
  const { t } = useI18n()
  // The texts hang on the card id alone, so cards with the same id in two releases would share
  // them.
  const textKey = `shellUi.whatsNew.cards.${card.id}`
  return (
    <article
      ref={useWhatsNewReadTracking(scroller, entryKey)}
      className="whats-new__card"
      data-whats-new-key={entryKey}
    >
      <h4>
        {t(`${textKey}.title`)}
        {wasRead ? (
          <Badge icon={<Icon icon={Check} size="sm" />}>{t('shellUi.whatsNew.read')}</Badge>
        ) : (
          <Badge tone="accent">{t('shellUi.whatsNew.unread')}</Badge>
        )}
      </h4>
      <WhatsNewCardMedia card={card} scroller={scroller} />
      {card.kind !== 'split' && <p>{t(`${textKey}.body`)}</p>}
      {card.kind === 'updates' && <WhatsNewUpdateGroups groups={card.groups} />}
      {card.kind === 'feature' && card.hasHint && (
        <p className="whats-new__hint">
          <Icon icon={Lightbulb} size="sm" />
          {t(`${textKey}.hint`)}
        </p>
      )}
      {card.kind === 'affiliate' && (
        <Button size="sm" onClick={() => void visitAffiliatePage()}>
          {t('shellUi.whatsNew.cards.affiliate.action')}
        </Button>
      )}
    </article>
  )
}

/**
 * The ids serve both as React keys and as the ends of text keys, so they must be unique within
 * their list.
 */
function WhatsNewUpdateGroups({ groups }: { groups: UpdateGroup[] }) {
  const { t } = useI18n()
  return groups.map(({ id, items }) => (
    <div key={id}>
      <h5>{t(`shellUi.whatsNew.updates.groups.${id}`)}</h5>
      <ul>
        {items.map((item) => (
          <li key={item}>{t(`shellUi.whatsNew.updates.items.${item}`)}</li>
        ))}
      </ul>
    </div>
  ))
}

/** Returns the ref of a card, which is marked as read when it scrolls into view. */
function useWhatsNewReadTracking(scroller: Element | null, key: string) {
  const [card, setCard] = useState<Element | null>(null)
  useEffect(() => {
    // Both elements are null on the first render. Without this check a null root would make the
    // observer measure against the viewport.
    if (!scroller || !card) return undefined
    const observer = new IntersectionObserver(
      (reports) => {
        // One batch can hold several reports on the card, and one of them at the ratio is enough:
        // 0.2 and 0.6 together count as read.
        if (reports.every(({ intersectionRatio }) => intersectionRatio < READ_RATIO)) return
        markWhatsNewRead(key)
        observer.disconnect()
      },
      { root: scroller, threshold: [0, READ_RATIO, 1] },
    )
    // The observer also reports once right after it starts, so a card that is already in view
    // counts without scrolling.
    observer.observe(card)
    return () => observer.disconnect()
  }, [scroller, card, key])
  // React keeps the identity of a state setter, so the ref is not detached and attached again on
  // each render.
  return setCard
}
