/*
 * Shows a watchlist panel with a header, two market tabs, a list of quotes and a footer. The
 * chosen market is the single piece of state: it selects the tab, the quotes and the key of the
 * fading content. The quotes are fixed, so nothing is loaded when the tab changes.
 */
import { Ellipsis, Plus } from 'lucide-react'
import { useState } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { FadeContent } from '#app/kit/status/FadeContent.tsx'
import { InformationalFooter } from '#app/kit/status/InformationalFooter.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

/**
 * The keys are the tab values, so a new market needs an entry here and a Tab below. `color` is the
 * end of a CSS variable name: 'fg-muted' becomes var(--ks-ds-s-fg-muted). It is set by hand for
 * each quote and not worked out from the sign of `change`.
 */
const QUOTES = {
  crypto: [
    { name: 'Bitcoin', price: '64021.70', change: '+1.27%', color: 'price-up-text' },
    { name: 'Ether', price: '3611.60', change: '−1.11%', color: 'price-down-text' },
    { name: 'Litecoin', price: '83.92', change: '0.00%', color: 'fg-muted' },
  ],
  stocks: [
    { name: '沪深300', price: '3921.48', change: '+0.62%', color: 'price-up-text' },
    { name: '日経平均', price: '38512.90', change: '+0.18%', color: 'price-up-text' },
    { name: '코스피 200', price: '371.24', change: '−0.83%', color: 'price-down-text' },
  ],
}

/**
 * The header count of 6 covers both markets, 3 + 3, and is written by hand, so it has to change
 * along with the quotes. One TabPanel serves both tabs, as its value follows the chosen market.
 * The second row, at index 1, is marked as current in either list.
 */
export function Panel() {
  const words = useWords()
  // Typed by the keys of QUOTES, so the lookup below finds a list for each value that the type
  // allows.
  const [market, setMarket] = useState<keyof typeof QUOTES>('crypto')
  return (
    <Section title="Panel">
      <Tabs className="kit-panel" value={market} onValueChange={setMarket}>
        <PanelHeader
          title={words.watchlist}
          titleAs="h3"
          count={6}
          actions={
            <>
              <IconButton size="sm" aria-label={words.add} icon={<Icon icon={Plus} />} />
              <IconButton size="sm" aria-label="More" icon={<Icon icon={Ellipsis} />} />
            </>
          }
          tabs={
            <TabList aria-label="Markets">
              <Tab value="crypto">{words.crypto}</Tab>
              <Tab value="stocks">{words.stocks}</Tab>
            </TabList>
          }
        />
        <TabPanel value={market}>
          <FadeContent contentKey={market}>
            {QUOTES[market].map(({ name, price, change, color }, row) => (
              <div key={name} className="kit-quote" aria-current={row === 1}>
                <span>{name}</span>
                <span>{price}</span>
                <span style={{ color: `var(--ks-ds-s-${color})` }}>{change}</span>
              </div>
            ))}
          </FadeContent>
        </TabPanel>
        <InformationalFooter />
      </Tabs>
    </Section>
  )
}
