/*
 * Shows one ranking list at a time under a row of segments. The chosen segment lives in a shared
 * store, while the edition decides which segments are offered. The dragon list is mounted at its
 * first showing and then only hidden, whereas the other lists are mounted while chosen and ask for
 * a sign-in. Each list is told whether it is on screen.
 */
import { ListOrdered } from 'lucide-react'
import { use, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { PageBackContext, PageShownContext } from '#app/platform/phone/pageContexts.ts'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { AuctionBoard } from './auction/AuctionBoard.tsx'
import { DragonBoard } from './dragon/DragonBoard.tsx'
import { MarketRankingsView } from './markets/MarketRankingsView.tsx'
import './RankingsTab.css'

/** The section that the user was on is stored under this name. */
const HOST = 'auction'
const PLATES_MARKET_KEY = 'rankings-plates-market'
/**
 * Only these segments show the stocks of a single market; the auction and the plates have views of
 * their own.
 */
const RANKED_MARKETS = { cn: 'CN', us: 'US', hk: 'HK' } as const

/**
 * The order counts: the first segment on offer is the default. That is the dragon list where the
 * edition has it, otherwise the US list.
 */
const SEGMENTS = ['dragon', 'auction', 'cn', 'us', 'hk', 'plates'] as const
type Segment = (typeof SEGMENTS)[number]

/**
 * Builds the last part of a translation key, so "cn" becomes "segmentCn". A new segment needs a
 * text under that name.
 */
const nameOfSegment = (segment: Segment) => `segment${segment[0]!.toUpperCase()}${segment.slice(1)}`

/** The lists of the day: who bought the strongest shares, how they opened, and how the markets rank theirs. */
export function RankingsTab() {
  const { t } = useI18n()
  const visible = use(PageShownContext)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const offered = SEGMENTS.filter(isOffered)
  const stored = useStore(rightPanelSectionStore, ({ sections }) => sections[HOST])
  // A stored segment that is absent or not offered falls back to the first one. The list is never
  // empty, because the US, Hong Kong and plates segments are offered in every edition.
  const segment = offered.find((one) => one === stored) ?? offered[0]!
  const isDragon = segment === 'dragon'
  // In the workbench, the lists themselves are the header.
  const isPhonePage = use(PageBackContext) !== null
  // Starts true only if the dragon list is the first one shown, so a user who never opens it does
  // not mount it.
  const [hasShownDragon, setHasShownDragon] = useState(isDragon)
  // Set during render, so the list appears without waiting for an effect. The flag never returns
  // to false, which keeps the list mounted behind the others.
  if (isDragon && !hasShownDragon) setHasShownDragon(true)
  // A hidden list stays mounted, so mounting alone does not count as a view: the page must be
  // visible and the segment chosen.
  useEffect(() => {
    if (visible && isDragon) recordFirstRunAction('view-dragon-list')
  }, [visible, isDragon])
  return (
    <div className="rankings">
      {isPhonePage && <PanelHeader title={t('chrome.rightTabs.auction.label')} />}
      <Segmented
        fullWidth
        className="rankings__segments"
        aria-label={t('marketIntel.boards.segmentsAria')}
        options={offered.map((value) => ({ value, label: t(`marketIntel.boards.${nameOfSegment(value)}`) }))}
        value={segment}
        onChange={(next) => rightPanelSectionStore.getState().setSection(HOST, next)}
      />
      {/* It keeps its place while the user looks at another list. */}
      {hasShownDragon && (
        <div className="rankings__page" hidden={!isDragon}>
          <DragonBoard visible={visible && isDragon} />
        </div>
      )}
      {!isDragon && (
        <div className="rankings__page">
          {isSignedIn ? (
            <Rankings segment={segment} visible={visible} />
          ) : (
            <SignInPrompt
              icon={ListOrdered}
              title={t('chrome.rightTabs.auction.label')}
              description={t('marketIntel.boards.loginRequired')}
              actionLabel={t('auction.login')}
            />
          )}
        </div>
      )}
    </div>
  )
}

function Rankings({ segment, visible }: { segment: Exclude<Segment, 'dragon'>; visible: boolean }) {
  if (segment === 'auction') return <AuctionBoard visible={visible} />
  if (segment === 'plates') return <Plates visible={visible} />
  // The key gives each market a fresh view, so no state of one market carries over to the next.
  return <MarketRankingsView key={segment} market={RANKED_MARKETS[segment]} kind="stocks" active={visible} />
}

/** The industries and concepts of another market. */
function Plates({ visible }: { visible: boolean }) {
  const { t } = useI18n()
  // Read once at mount. Anything stored other than "HK" counts as US, including nothing at all.
  const [market, setMarket] = useState<'US' | 'HK'>(() => (readStoredJson(PLATES_MARKET_KEY) === 'HK' ? 'HK' : 'US'))
  const choose = (next: 'US' | 'HK') => {
    setMarket(next)
    writeStoredJson(PLATES_MARKET_KEY, next)
  }
  return (
    <>
      <Segmented
        size="xs"
        className="rankings__plates"
        aria-label={t('marketIntel.boards.plateMarketAria')}
        options={[
          { value: 'US', label: t('marketIntel.boards.segmentUs') },
          { value: 'HK', label: t('marketIntel.boards.segmentHk') },
        ]}
        value={market}
        onChange={choose}
      />
      <MarketRankingsView key={market} market={market} kind="plates" active={visible} />
    </>
  )
}

/** The lists of the mainland's shares belong to its edition. */
function isOffered(segment: Segment): boolean {
  // Without the feature, the offer is the US list, the Hong Kong list and the plates.
  return !['dragon', 'auction', 'cn'].includes(segment) || hasEditionFeature('dragon-tiger')
}
