import { useState } from 'react'
import './CompanyLogo.css'

/** Nothing stands in the place of a picture that is missing, unsafe or can't be loaded. */
export function CompanyLogo({ url }: { url: string | undefined }) {
  const [failedUrl, setFailedUrl] = useState<string>()
  if (!url || url === failedUrl || !URL.canParse(url) || new URL(url).protocol !== 'https:') return null
  return (
    <img
      src={url}
      alt=""
      className="company-logo"
      referrerPolicy="no-referrer"
      loading="lazy"
      decoding="async"
      onError={() => setFailedUrl(url)}
    />
  )
}
