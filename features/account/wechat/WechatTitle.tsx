import type { ReactNode } from 'react'

/** A dialog's title below a small one that tells what it is about. Only the title itself names the dialog. */
export function WechatTitle({ badge, children }: { badge: string; children: ReactNode }) {
  return (
    <>
      <span className="wechat-badge" aria-hidden>
        {badge}
      </span>
      {children}
    </>
  )
}
