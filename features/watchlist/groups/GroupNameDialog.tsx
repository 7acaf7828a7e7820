/*
 * Asks for a name in a small form, then creates a group or renames the given one. The typed text
 * is the only state: the trimmed name and the check for a taken name follow from it at each
 * render. The dialog is open for as long as it is mounted, so its owner must unmount it in
 * onClose.
 */
import { MAX_GROUP_NAME_LENGTH } from '#packages/core/wire/watchlist.ts'
import { useState, type SyntheticEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogFooter, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { handleCreateGroup, handleRenameGroup } from './groupCommands.ts'
import { isGroupNameTaken } from './groupNames.ts'

interface GroupNameDialogProps {
  /** The group to rename. Without one, a group is created. */
  group: WatchlistGroup | undefined
  groups: readonly WatchlistGroup[]
  onClose: () => void
}

export function GroupNameDialog({ group, groups, onClose }: GroupNameDialogProps) {
  const { t } = useI18n()
  // The group's name is only the starting value. A different group passed to a mounted dialog
  // would leave the old text in the field.
  const [text, setText] = useState(group?.name ?? '')
  const name = text.trim()
  // The group's own id goes along so that its present name can be told from another group's. It is
  // undefined for a new group.
  const isTaken = isGroupNameTaken(groups, name, group?.id)

  // The disabled submit button also keeps the Enter key from submitting, so an empty or taken name
  // doesn't get here.
  function submit(event: SyntheticEvent): void {
    // Without this, the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (group) handleRenameGroup(group, name)
    else handleCreateGroup(name)
    onClose()
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogContent size="sm">
          <form onSubmit={submit}>
            <DialogHeader>
              <DialogTitle>{t(group ? 'rightPanel.groups.rename' : 'rightPanel.groups.create')}</DialogTitle>
            </DialogHeader>
            <DialogBody>
              <Input
                fullWidth
                autoFocus
                label={t('rightPanel.groups.name')}
                error={isTaken ? t('rightPanel.groups.nameTaken') : undefined}
                maxLength={MAX_GROUP_NAME_LENGTH}
                value={text}
                onChange={(event) => setText(event.target.value)}
              />
            </DialogBody>
            <DialogFooter>
              <Button variant="secondary" onClick={onClose}>
                {t('common.cancel')}
              </Button>
              <Button variant="primary" type="submit" disabled={!name || isTaken}>
                {t(group ? 'rightPanel.groups.renameAction' : 'rightPanel.groups.createAction')}
              </Button>
            </DialogFooter>
          </form>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
