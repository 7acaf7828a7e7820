import type { ReactNode } from 'react'
import './wechat.css'

interface AuthCardProps {
  mark: '✓' | '→' | '!'
  title: string
  children: ReactNode
}

/** The one thing on a page that a sign-in passes through. */
export function AuthCard({ mark, title, children }: AuthCardProps) {
  return (
    <main className="auth-card-page">
      <section className="auth-card">
        <span className="auth-card__mark" aria-hidden>
          {mark}
        </span>
        <h1>{title}</h1>
        {children}
      </section>
    </main>
  )
}

/** Loads the page anew, because the workspace begins there with another session. */
export function AuthCardLink({ href, children }: { href: string; children: ReactNode }) {
  return (
    <a className="auth-card__link" href={href}>
      {children}
    </a>
  )
}
