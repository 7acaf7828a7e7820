/*
 * Shows the community of skills in a dialog with tabs, a search field, a list and a pager. Whether
 * it is open and which tab is chosen live in the `useSkillHub` store, while page, search and
 * expanded row are local state. Tab, search and page feed `useSkillList`, whose status and items
 * decide between placeholder, error, empty state and rows. A change of any of the three made here
 * also goes through `turnTo`, which collapses the expanded row.
 */
import { Sparkles } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Pager } from '#app/kit/button/Pager.tsx'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { SKILL_LIMITS, SKILL_TABS, type CommunitySkill } from '#packages/core/wire/communitySkills.ts'
import { communitySkills } from './communitySkills.ts'
import { OwnSkillRow } from './OwnSkillRow.tsx'
import { useSkillHub, type SkillHubTab } from './SkillHub.ts'
import { SkillRow } from './SkillRow.tsx'
import { SKILLS_PER_PAGE, useSkillList } from './useSkillList.ts'
import './SkillHubDialog.css'

/**
 * Counted from the last keystroke, because each one restarts the timer.
 */
const SEARCH_DELAY_MS = 300
/**
 * The user's own skills come last. That tab is not one of the service's list tabs: it is loaded by
 * a call of its own, without search or pages.
 */
const TABS: readonly SkillHubTab[] = [...SKILL_TABS, 'mine']

interface SkillHubDialogProps {
  /** The panel can take a question now. */
  canUse: boolean
  onUse: (text: string) => void
}

/** The skills that everybody shares, and the user's own among them. */
export function SkillHubDialog(props: SkillHubDialogProps) {
  const { t } = useI18n()
  const isOpen = useSkillHub((hub) => hub.isOpen)
  const closeDialog = useSkillHub((hub) => hub.closeDialog)
  return (
    <TitledDialog
      open={isOpen}
      size="lg"
      fillsNarrowWindow
      onOpenChange={closeDialog}
      title={t('agentCards.skillCommunity.title')}
    >
      <DialogBody className="skill-hub">
        <SkillHub {...props} />
      </DialogBody>
    </TitledDialog>
  )
}

function SkillHub({ canUse, onUse }: SkillHubDialogProps) {
  const { t } = useI18n()
  const { tab, setTab, closeDialog } = useSkillHub()
  // Counts from 1 and also yields the rank in the popular tab. With 20 skills per page, the first
  // row of page 3 has index 0 and gets (3 - 1) * 20 + 0 + 1 = 41.
  const [page, setPage] = useState(1)
  // The id of the one row that shows its text, so expanding a row collapses the one before.
  const [expanded, setExpanded] = useState<string>()
  const turnTo = (next: number) => {
    setPage(next)
    setExpanded(undefined)
  }
  // The callback runs only when the applied search really changes, so the page stays as it is
  // while somebody is still typing.
  const { typed, search, type, apply } = useDelayedSearch(() => turnTo(1))
  const isOwn = tab === 'mine'
  // The own tab has no search field, so a search left over from another tab must not become part
  // of its request. The text itself stays in state and applies again on the way back.
  const list = useSkillList(tab, isOwn ? '' : search, page)
  const save = useSaveToOwn(list.patchItem)
  const use = (skill: CommunitySkill) => {
    onUse(skill.text)
    closeDialog()
    // Counting the use is secondary: the text has been handed over and the dialog told to close,
    // so nobody waits for this call and its failure is dropped.
    void communitySkills.recordUse(skill.id).catch(() => {})
  }
  const { pagination, items } = list
  return (
    <>
      <Tabs
        value={tab}
        onValueChange={(next) => {
          // The page has to go back to 1 together with the tab, or page 4 of one tab would be
          // requested from the next.
          setTab(next)
          turnTo(1)
        }}
      >
        <TabList aria-label={t('agentCards.skillCommunity.tabsAria')}>
          {TABS.map((value) => (
            <Tab key={value} value={value} hasPanel={false}>
              {t(`agentCards.skillCommunity.tabs.${value}`)}
            </Tab>
          ))}
        </TabList>
      </Tabs>
      {!isOwn && (
        <SearchField
          aria-label={t('agentCards.skillCommunity.search')}
          value={typed}
          onChange={(event) => type(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && apply(typed)}
        />
      )}
      {list.status === 'loading' ? (
        <SkeletonRows />
      ) : list.status === 'error' ? (
        <ErrorState message={t('agentCards.skillCommunity.loadFailed')} onRetry={list.reload} />
      ) : items.length === 0 ? (
        <EmptyState
          icon={<Icon icon={Sparkles} size="lg" />}
          title={t(`agentCards.skillCommunity.empty.${!isOwn && search ? 'search' : tab}`)}
          description={isOwn && t('agentCards.skillCommunity.emptyMineHint')}
        />
      ) : (
        <ul className="skill-hub__list">
          {items.map((skill, index) =>
            isOwn ? (
              <OwnSkillRow key={skill.id} skill={skill} list={list} />
            ) : (
              <SkillRow
                key={skill.id}
                skill={skill}
                list={list}
                rank={tab === 'popular' ? (page - 1) * SKILLS_PER_PAGE + index + 1 : undefined}
                isExpanded={expanded === skill.id}
                onToggle={() => setExpanded(expanded === skill.id ? undefined : skill.id)}
                onSave={() => void save(skill)}
                onUse={() => use(skill)}
                canUse={canUse}
              />
            ),
          )}
        </ul>
      )}
      {!isOwn && list.status === 'ready' && pagination && (
        <Pager
          page={page}
          pageCount={pagination.totalPages}
          previousLabel={t('agentCards.skillCommunity.prev')}
          nextLabel={t('agentCards.skillCommunity.next')}
          onPage={turnTo}
        />
      )}
    </>
  )
}

/** A search waits until the typing pauses. Enter and an empty field apply at once. */
function useDelayedSearch(onApplied: () => void) {
  // `typed` follows each keystroke for the field, while `search` holds the trimmed text that was
  // last applied and that the list is loaded with.
  const [typed, setTyped] = useState('')
  const [search, setSearch] = useState('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Stops a pending search when the component unmounts.
  useEffect(() => () => clearTimeout(timer.current), [])
  const apply = (text: string) => {
    // Enter can come before the timer fires. The timer holds the `apply` of an earlier render with
    // the older `search`, so left running it would apply the text again and send the user back to
    // page one.
    clearTimeout(timer.current)
    // Spaces at the ends make no new search: "cat " after "cat" neither loads again nor resets the
    // page.
    if (text.trim() === search) return
    setSearch(text.trim())
    onApplied()
  }
  const type = (text: string) => {
    setTyped(text)
    clearTimeout(timer.current)
    if (text) timer.current = setTimeout(apply, SEARCH_DELAY_MS, text)
    else apply('')
  }
  return { typed, search, type, apply }
}

/** Copies a shared skill to the user's own, one request at a time for each. */
function useSaveToOwn(patchItem: ReturnType<typeof useSkillList>['patchItem']) {
  const { t } = useI18n()
  // Ids whose request is under way. A ref rather than state, because a second click must see the
  // entry at once, without waiting for a render.
  const saving = useRef(new Set<string>())
  return async ({ id, name, text }: CommunitySkill): Promise<void> => {
    if (saving.current.has(id)) return
    const { skills, save } = useSkillsStore.getState()
    // The text decides whether the user already has the skill. If so, no second copy is made, but
    // the service is still told of the save below.
    const result = skills.some((skill) => skill.text === text) ? 'saved' : save({ name, text, sourceId: id })
    if (result === 'full') {
      return void notify.warning(t('agentCards.skills.full', { max: SKILL_LIMITS.skills }))
    }
    if (result === 'invalid') return void notify.warning(t('agentCards.skillCommunity.errors.generic'))
    // Nothing is awaited between the check above and this line, so no second call for the same id
    // can slip in between.
    saving.current.add(id)
    try {
      const { saves } = await communitySkills.save(id)
      // Patches through a function, since a vote may have changed the item during the request. A
      // reply without a count keeps the present one.
      patchItem(id, (skill) => ({ saves: saves ?? skill.saves, viewer: { ...skill.viewer, saved: true } }))
    } catch {
      // The skill is the user's own now. Only the hub's count is missing it.
    } finally {
      saving.current.delete(id)
    }
  }
}
