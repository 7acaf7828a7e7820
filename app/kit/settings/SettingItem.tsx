import { use, type ReactNode } from 'react'
import { Badge } from '#app/kit/button/Badge.tsx'
import { SettingsScopeContext } from './SettingsSection.tsx'
import './settings.css'

interface SettingItemProps {
  label: string
  description?: ReactNode
  /** Shown only where it differs from the scope of the section. */
  scope?: string
  layout?: 'row' | 'stacked'
  /** The name by which `scrollToSettingKey` finds the row. */
  settingKey?: string
  /** The control. It needs an accessible name of its own. */
  children: ReactNode
}

export function SettingItem({ label, description, scope, layout = 'row', settingKey, children }: SettingItemProps) {
  const sectionScope = use(SettingsScopeContext)
  return (
    <div className={`ks-setting ks-setting--${layout}`} data-setting-key={settingKey}>
      <div className="ks-setting__info">
        <div className="ks-setting__label">
          {label}
          {scope && scope !== sectionScope && <Badge>{scope}</Badge>}
        </div>
        {description && <p className="ks-setting-note">{description}</p>}
      </div>
      <div className="ks-setting__control">{children}</div>
    </div>
  )
}
