import { useEffect } from 'react'
import { unsavedContentRegistry, type UnsavedContentSteps } from './unsavedContentRegistry.ts'

interface UnsavedForm extends UnsavedContentSteps {
  /** A short key, such as "alert-editor". */
  reason: string
  /** Names the work to the user. */
  description: string
}

/**
 * Declares what a form holds for as long as it shows it. The steps may use what has been typed up to then. Without `save`,
 * only the user can finish the work, and whoever wants it saved stays on the page.
 */
export function useUnsavedContent(isUnsaved: boolean, { reason, description, ...given }: UnsavedForm): void {
  const refuse = () => {
    throw new Error(description)
  }
  const steps = { save: refuse, ...given }
  useEffect(() => {
    if (!isUnsaved) return undefined
    unsavedContentRegistry.register(reason, description, steps)
    return () => unsavedContentRegistry.unregister(reason)
  })
}
