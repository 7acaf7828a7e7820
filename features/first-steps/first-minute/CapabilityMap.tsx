/*
 * Draws the list of capabilities with the selected one unfolded, and a pointer at that one's
 * control in the workbench. The selection belongs to the parent: a click only reports an id
 * through onSelect, and the new value comes back as a prop. Trying a capability records the
 * action, emits its event and then tells the parent. The last button ends the journey in the
 * onboarding store directly, without a callback.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useId } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { GuidePointer } from '#features/first-steps/guide/GuidePointer.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { CAPABILITIES, type Capability } from './capabilities.ts'

interface CapabilityMapProps {
  /**
   * Set on the heading, so that the parent's window can take its name from it.
   */
  titleId: string
  selected: string
  onSelect: (id: string) => void
  /** The feature is open, and the window should leave it the room. */
  onTry: () => void
  /**
   * Without it no back button is drawn.
   */
  onBack?: (() => void) | undefined
}

export function CapabilityMap({ titleId, selected, onSelect, onTry, onBack }: CapabilityMapProps) {
  const { t } = useI18n()
  // One id is enough, since only the selected entry draws its detail.
  const detailId = useId()
  // An id that is not in the list unfolds nothing and leaves the pointer without a target.
  const target = CAPABILITIES.find(({ id }) => id === selected)?.target
  return (
    <>
      <h2 id={titleId}>{t('shellUi.firstMinute.map.title')}</h2>
      <p>{t('shellUi.firstMinute.map.body')}</p>
      <ul className="capability-map">
        {CAPABILITIES.map((capability) => {
          // A click on the open entry reports the same id again, so it stays open. An entry folds
          // only when another is chosen.
          const { id } = capability
          const isOpen = id === selected
          return (
            <li key={id}>
              <button
                type="button"
                aria-expanded={isOpen}
                aria-controls={isOpen ? detailId : undefined}
                onClick={() => onSelect(id)}
              >
                <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
                {t(`shellUi.firstMinute.capabilities.${id}.title`)}
              </button>
              {isOpen && (
                <div id={detailId}>
                  <p>{t(`shellUi.firstMinute.capabilities.${id}.body`)}</p>
                  <CapabilityTryButton capability={capability} onTry={onTry} />
                </div>
              )}
            </li>
          )
        })}
      </ul>
      <footer>
        {onBack && (
          <Button variant="ghost" onClick={onBack}>
            {t('shellUi.firstMinute.map.back')}
          </Button>
        )}
        <Button variant="primary" onClick={() => useOnboardingStore.getState().endJourney('done', Date.now())}>
          {t('shellUi.firstMinute.map.done')}
        </Button>
      </footer>
      <GuidePointer target={target} label={t('shellUi.firstMinute.pointer.there')} />
    </>
  )
}

/**
 * Its label depends on actsAtOnce, which tells the user whether the press already does something.
 */
function CapabilityTryButton({ capability, onTry }: { capability: Capability; onTry: () => void }) {
  const { t } = useI18n()
  function tryIt(): void {
    // The order matters: onTry comes last because the parent may minimize the window, which takes
    // this button off the page.
    useOnboardingStore.getState().recordJourneyAction('tryFeature', Date.now())
    eventBus.emit(capability.event)
    onTry()
  }
  return (
    <Button size="sm" onClick={tryIt}>
      {t(`shellUi.firstMinute.map.${capability.actsAtOnce ? 'tryNow' : 'try'}`)}
    </Button>
  )
}
