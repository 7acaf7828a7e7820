import type { ReactNode } from 'react'
import { isNativeShell, isWeb } from '#services/config/shell.ts'
import { buildSiteUrl } from '#services/links/siteLinks.ts'
import { navigateTo } from '#services/links/openLinks.ts'

interface SiteLinkProps {
  path: string
  className?: string
  children: ReactNode
}

/**
 * Leads to a page of the official site, such as a legal text. It opens beside this page, which keeps what was entered.
 * The desktop and the phone hand it to a browser.
 */
export function SiteLink({ path, className, children }: SiteLinkProps) {
  return (
    <a
      className={className}
      href={buildSiteUrl(path)}
      target="_blank"
      rel="noopener noreferrer"
      onClick={(event) => {
        if (isWeb() && !isNativeShell()) return
        event.preventDefault()
        void navigateTo(path)
      }}
    >
      {children}
    </a>
  )
}
