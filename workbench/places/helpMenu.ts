/*
 * Lists the entries of the help menu as plain data: texts by catalogue key, an icon, and a `run`
 * that opens the target by a bus event, a store or an opener function. A row is held back in two
 * ways. `when` is a plain function of the situation, while `useIsOffered` is a hook for what lives
 * in other stores. The hooks stand below the table that names them, which works because function
 * declarations are hoisted.
 */
import {
  BookOpen,
  CirclePlay,
  Gift,
  Keyboard,
  LifeBuoy,
  ListChecks,
  MessageCircle,
  MessageCircleQuestionMark,
  Route,
  Sparkles,
} from 'lucide-react'
import { openChartAgent } from '#agent/asking/entry/agentRequests.ts'
import { t } from '#app/i18n/i18n.ts'
import { useAffiliateAccess } from '#features/account/affiliate.ts'
import { useIsInviteOpen } from '#features/account/distributor/inviteStore.ts'
import { openWechatFollow } from '#features/account/wechat/wechatDialogs.ts'
import { isFlagSet } from '#features/account/wechat/wechatSteps.ts'
import { hasTeachVideos } from '#features/education/videos/teachVideoScreen.ts'
import { openFirstSteps } from '#features/first-steps/firstSteps.ts'
import { openSupport } from '#features/support/supportStore.ts'
import { useWhatsNewStore } from '#features/whats-new/whatsNewStore.ts'
import { WECHAT_FRESH_ACCOUNT_KEY, WECHAT_OAUTH_PENDING_KEY } from '#services/auth/api/wechatCalls.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useSignInMethods } from '#services/config/signInMethods.ts'
import { useFeatureFlag } from '#services/config/featureFlags.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import type { HelpRow } from './rows.ts'

/** The entries of the help menu. A description may name the keys of the shortcut list as `{shortcut}`. */
export const HELP_MENU: readonly HelpRow[] = [
  {
    id: 'first-minute',
    // The rows of the same id in `MODALS` and `DUTIES` carry the same condition. Change all three
    // together, or the entry would stand in a frame that has no dialog to open.
    when: ({ isNarrow }) => !isNarrow,
    useIsOffered: useIsGuided,
    icon: Route,
    labelKey: 'configUi.onboarding.firstMinuteTitle',
    descriptionKey: 'configUi.onboarding.firstMinuteDesc',
    run: () => eventBus.emit('onboarding:open-first-minute'),
  },
  {
    id: 'ask-how',
    useIsOffered: useIsGuided,
    icon: MessageCircleQuestionMark,
    labelKey: 'configUi.onboarding.askHowTitle',
    descriptionKey: 'configUi.onboarding.askHowDesc',
    // The prompt is translated at the click. As a constant of the table it would keep the language
    // that was set when the module loaded.
    run: () => openChartAgent({ kind: 'prefill', prompt: t('configUi.onboarding.askHowPrompt') }),
  },
  {
    id: 'first-steps',
    startsGroup: true,
    icon: ListChecks,
    labelKey: 'platformUi.firstRunTask.title',
    descriptionKey: 'configUi.onboarding.firstStepsDesc',
    run: openFirstSteps,
  },
  {
    id: 'education',
    icon: BookOpen,
    labelKey: 'eduPanel.panel.title',
    descriptionKey: 'configUi.onboarding.educationDesc',
    run: () => eventBus.emit('open-education'),
  },
  {
    id: 'teach-videos',
    when: hasTeachVideos,
    icon: CirclePlay,
    labelKey: 'chrome.lazyFallbacks.teachVideo',
    descriptionKey: 'configUi.onboarding.teachVideoDesc',
    run: () => eventBus.emit('open-teach-video-modal'),
  },
  {
    id: 'shortcuts',
    when: ({ isNarrow }) => !isNarrow,
    icon: Keyboard,
    labelKey: 'configUi.onboarding.shortcutsTitle',
    descriptionKey: 'configUi.onboarding.shortcutsDesc',
    run: () => eventBus.emit('shortcut-help:open'),
  },
  {
    id: 'whats-new',
    icon: Sparkles,
    labelKey: 'shellUi.whatsNew.title',
    descriptionKey: 'configUi.onboarding.whatsNewDesc',
    run: () => useWhatsNewStore.getState().show(),
  },
  {
    id: 'tickets',
    icon: LifeBuoy,
    labelKey: 'panelExtras.feedback.title',
    descriptionKey: 'configUi.onboarding.ticketsDesc',
    run: openSupport,
  },
  {
    id: 'invite',
    startsGroup: true,
    useIsOffered: useIsInviteOffered,
    icon: Gift,
    labelKey: 'shellUi.invite.trigger',
    descriptionKey: 'shellUi.invite.tooltip',
    // The store holds a bare boolean, so the new state is the value itself and not an object to
    // merge. The `invite` row of `MODALS` reads the same store.
    run: () => useIsInviteOpen.setState(true),
  },
  {
    id: 'wechat-official',
    useIsOffered: useIsWechatOffered,
    icon: MessageCircle,
    labelKey: 'shellUi.wechatOfficial.trigger',
    descriptionKey: 'shellUi.wechatOfficial.tooltip',
    run: openWechatFollow,
  },
]

/** Part of the users get no tour, to see what it is worth. */
function useIsGuided(): boolean {
  // The test names the one group that is left out. Any other value, an unset one included, counts
  // as guided.
  return useOnboardingStore((state) => state.variant !== 'control')
}

/** Following belongs to an account, which a question about the sign-in itself leaves in peace. */
function useIsWechatOffered(): boolean {
  // Both stores are read before the `&&` chain below. Inside it, a signed-out user would skip the
  // second hook, and the number of hooks would change at sign-in.
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const isOffered = useSignInMethods((state) => state.wechat)
  return isLoggedIn && isOffered && !isFlagSet(WECHAT_OAUTH_PENDING_KEY) && !isFlagSet(WECHAT_FRESH_ACCOUNT_KEY)
}

/**
 * Takes both the flag and an access state other than 'staff'. With the flag on, 'staff' gives
 * false; with the flag off the answer is false whatever the state.
 */
function useIsInviteOffered(): boolean {
  const isPromoted = useFeatureFlag('invite-promo')
  // The hook stands left of `&&` so that it runs at each render. With the operands swapped, it
  // would be skipped while the flag is off, which breaks React's order of hooks.
  return useAffiliateAccess(isPromoted).state !== 'staff' && isPromoted
}
