import { Search } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Input } from './Input.tsx'

/** Narrows a list while the user types. It shows its accessible name as long as it is empty. */
export function SearchField(props: ComponentProps<typeof Input> & { 'aria-label': string }) {
  return (
    <Input
      fullWidth
      clearable
      autoCapitalize="off"
      autoComplete="off"
      spellCheck={false}
      prefix={<Icon icon={Search} />}
      placeholder={props['aria-label']}
      {...props}
    />
  )
}
