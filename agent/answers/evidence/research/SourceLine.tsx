import type { ReactNode } from 'react'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'

interface SourceTitleProps {
  title: string
  url: string | undefined
  tooltip?: string
}

/** The title of a page that others have written: a link, if its address is safe to follow. */
export function SourceTitle({ title, url = '', tooltip }: SourceTitleProps): ReactNode {
  const address = sanitizeAnswerLink(url)
  if (!address) return <b>{title}</b>
  return (
    <Tooltip content={tooltip ?? new URL(address).host}>
      <a href={address} target="_blank" rel="noopener noreferrer">
        {title}
      </a>
    </Tooltip>
  )
}

/** The facts below a title, and the word that there is no link where there is none. */
export function SourceFacts({
  facts,
  url = '',
  noLink,
}: {
  facts: (string | undefined)[]
  url: string | undefined
  noLink: string
}) {
  const told = [...facts, sanitizeAnswerLink(url) ? undefined : noLink].filter(Boolean)
  return told.length > 0 && <p>{told.join(' · ')}</p>
}
