/*
 * Mounts the community dialog and the skill editor side by side; the props go to the first alone.
 */
import { SkillHubDialog } from './community/SkillHubDialog.tsx'
import { SkillEditorDialog } from './editor/SkillEditorDialog.tsx'

interface SkillDialogsProps {
  /** The panel can take a question now. */
  canUse: boolean
  onUse: (text: string) => void
}

export function SkillDialogs(props: SkillDialogsProps) {
  return (
    <>
      <SkillHubDialog {...props} />
      <SkillEditorDialog />
    </>
  )
}
