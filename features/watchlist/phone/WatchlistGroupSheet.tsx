/*
 * Shows a bottom sheet in which one instrument is put into or taken out of the user's groups, and
 * in which the groups themselves are managed. Groups reads the groups and memberships from the app
 * store, and every change is written straight back there, so there is nothing to save on closing.
 * It also holds which row is being renamed or is armed for deletion, which lets one row's step
 * replace another's. The text being typed stays local to its field.
 */
import { FolderOpen, Pencil } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { GroupDot } from '#features/watchlist/groups/groupMenuParts.tsx'
import { isGroupNameTaken, ownGroupsOf } from '#features/watchlist/groups/groupNames.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { watchlistEntryKey, watchlistGroupIdsOf, type WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const MAX_NAME_LENGTH = 20

interface WatchlistGroupSheetProps {
  stock: StockInfo | null
  open: boolean
  onClose: () => void
}

/** Puts an instrument into groups, and makes, renames and deletes these. */
export function WatchlistGroupSheet({ stock, open, onClose }: WatchlistGroupSheetProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Without a stock there is no sheet, whatever open says. The caller has to keep passing the
  // stock for as long as the sheet is to be seen.
  if (!stock) return null
  const name = nameOf(stock) || toQualifiedCode(stock)
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('shellUi.watchlistGroup.sheetTitle', { name })}
      upright
      noPadding
    >
      <Groups stock={stock} />
    </BottomSheet>
  )
}

function Groups({ stock }: { stock: StockInfo }) {
  const { t } = useI18n()
  const groups = ownGroupsOf(useAppStore((state) => state.watchlistGroups))
  const assign = useAppStore((state) => state.watchlistGroupAssign)
  /** At most one group is being renamed or waits for the second press that deletes it. */
  const [edited, setEdited] = useState<{ id: string; step: 'rename' | 'delete' }>()
  const groupIds = watchlistGroupIdsOf(assign, stock)
  // Replaces the whole membership of the instrument, so callers must pass the groups to keep as
  // well.
  const setGroups = (ids: readonly string[]) => useAppStore.getState().setStockGroups(watchlistEntryKey(stock), ids)

  return (
    <div className="group-sheet">
      {groups.length === 0 && (
        <EmptyState icon={<Icon icon={FolderOpen} size="lg" />} title={t('shellUi.watchlistGroup.emptyDesc')} />
      )}
      {groups.map((group) => (
        <GroupRow
          key={group.id}
          group={group}
          isMember={groupIds.includes(group.id)}
          step={edited?.id === group.id ? edited.step : undefined}
          onStep={(step) => setEdited(step && { id: group.id, step })}
          onToggle={() => {
            triggerHaptic('tap')
            // With the groups a and b, a press on a leaves b, and a press on c gives a, b, c.
            setGroups(groupIds.includes(group.id) ? groupIds.filter((id) => id !== group.id) : [...groupIds, group.id])
          }}
        />
      ))}
      <NewGroup onCreated={(id) => setGroups([...groupIds, id])} />
    </div>
  )
}

interface GroupRowProps {
  group: WatchlistGroup
  isMember: boolean
  step: 'rename' | 'delete' | undefined
  /**
   * Called without a step, it ends the current one.
   */
  onStep: (step?: 'rename' | 'delete') => void
  onToggle: () => void
}

function GroupRow({ group: { id, name, color }, isMember, step, onStep, onToggle }: GroupRowProps) {
  const { t } = useI18n()
  // The field takes the place of the whole row, so a group can't be toggled or deleted while it is
  // renamed.
  if (step === 'rename') return <RenameField id={id} name={name} onDone={() => onStep()} />
  // The first press on delete only arms the button, and the second removes the group. Arming or
  // renaming another row disarms this one, since they share one state.
  const isArmed = step === 'delete'
  return (
    <div className="group-sheet__row">
      <Button
        variant="ghost"
        className="group-sheet__group"
        aria-pressed={isMember}
        icon={<GroupDot color={color} />}
        onClick={onToggle}
      >
        {name}
      </Button>
      <IconButton
        icon={<Icon icon={Pencil} />}
        aria-label={t('shellUi.watchlistGroup.renameAria', { name })}
        onClick={() => onStep('rename')}
      />
      <Button
        variant={isArmed ? 'danger' : 'ghost'}
        aria-label={isArmed ? undefined : t('shellUi.watchlistGroup.deleteAria', { name })}
        onClick={() => (isArmed ? useAppStore.getState().removeWatchlistGroup(id) : onStep('delete'))}
      >
        {t(isArmed ? 'shellUi.watchlistGroup.deleteConfirm' : 'shellUi.watchlistGroup.delete')}
      </Button>
    </div>
  )
}

/** An empty name, or one that another group has, changes nothing. */
function RenameField({ id, name, onDone }: { id: string; name: string; onDone: () => void }) {
  const { t } = useI18n()
  const [text, setText] = useState(name)
  // The group's own id is passed along, so that its present name does not count as taken.
  const isTaken = isGroupNameTaken(
    useAppStore((state) => state.watchlistGroups),
    text,
    id,
  )
  // Runs on Enter and when the field loses the focus. The field closes in either case, even if the
  // name was refused. For a group named Tech, " Tech " is trimmed to the same name and stores
  // nothing.
  function finish(): void {
    const next = text.trim()
    if (next && next !== name && !isTaken) useAppStore.getState().renameWatchlistGroup(id, next)
    onDone()
  }
  return (
    <div className="group-sheet__row">
      <Input
        fullWidth
        autoFocus
        maxLength={MAX_NAME_LENGTH}
        aria-label={t('shellUi.watchlistGroup.renameAria', { name })}
        error={isTaken && t('rightPanel.groups.nameTaken')}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onBlur={finish}
        onKeyDown={onEnter(finish)}
      />
    </div>
  )
}

/** The instrument joins the new group at once. */
function NewGroup({ onCreated }: { onCreated: (id: string) => void }) {
  const { t } = useI18n()
  const [text, setText] = useState('')
  const name = text.trim()
  // There is no id to leave out here, as the new group does not exist yet.
  const isTaken = isGroupNameTaken(
    useAppStore((state) => state.watchlistGroups),
    name,
  )
  function create(): void {
    // Enter gets here even while the button is disabled, so the same conditions are checked again.
    if (!name || isTaken) return
    useAppStore.getState().addWatchlistGroup(name)
    // The state is fetched anew, because the one from before the call lacks the new group. This
    // relies on the group being the last in the list as soon as addWatchlistGroup returns.
    onCreated(useAppStore.getState().watchlistGroups.at(-1)!.id)
    triggerHaptic('select')
    setText('')
  }
  return (
    <div className="group-sheet__row">
      <Input
        fullWidth
        maxLength={MAX_NAME_LENGTH}
        placeholder={t('shellUi.watchlistGroup.namePlaceholder')}
        aria-label={t('shellUi.watchlistGroup.namePlaceholder')}
        error={isTaken && t('rightPanel.groups.nameTaken')}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onEnter(create)}
      />
      <Button variant="primary" disabled={!name || isTaken} onClick={create}>
        {t('shellUi.watchlistGroup.create')}
      </Button>
    </div>
  )
}

/**
 * An Enter that confirms a word in an input method, as for Chinese, belongs to the composition and
 * must not submit a half-typed name.
 */
function onEnter(act: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !isComposingKeyEvent(event)) act()
  }
}
