// The dialog in which scripts are found: six tabs, and pages that open over them, one above the other.
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Dialog } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { SignInToCommunity } from '#scripts/community/CommunityPage.tsx'
import { ScriptDetail } from '#scripts/community/detail/ScriptDetail.tsx'
import { PublishedScriptPage } from '#scripts/community/publishing/PublishedScriptPage.tsx'
import { PublishScriptPage } from '#scripts/community/publishing/PublishScriptPage.tsx'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { AuthorPage } from './AuthorPage.tsx'
import { mayCloseGallery, openScriptGallery, useGalleryStore, type GalleryTab } from './galleryStore.ts'
import { installGalleryScript, openInStudio, useInstallingMarker } from './installGalleryScript.ts'
import { BuiltinTemplatesTab } from './tabs/BuiltinTemplatesTab.tsx'
import { CommunityTab, FavoritesTab, SharedWithMeTab } from './tabs/communityTabs.tsx'
import { MyCustomScriptsTab } from './tabs/MyCustomScriptsTab.tsx'
import { PublishedTab } from './tabs/PublishedTab.tsx'
import './ScriptGalleryModal.css'

/**
 * Tabs that work signed out. The others show the sign-in in place of their content until there is
 * an account.
 */
const LOCAL_TABS: readonly GalleryTab[] = ['templates', 'myCustom']
const TABS: readonly GalleryTab[] = [...LOCAL_TABS, 'community', 'favorites', 'shared', 'published']

/**
 * An entry in the stack of pages over the tabs, carrying what its page needs to draw itself.
 * isLinked marks a detail that came with the gallery's request and not from a row, which changes
 * what happens when it can't be loaded.
 */
type Page =
  | { type: 'detail'; id: string; isLinked?: boolean }
  | { type: 'author'; id: string }
  | { type: 'publish'; script: SavedScript }
  | { type: 'manage'; script: CommunityScript }

/** The workbench's row. Nothing that one account has opened stays for the next. */
export function ScriptGallery({ open, onClose }: { open: boolean; onClose: () => void }) {
  // The request is null while the gallery is closed, and then both values are undefined.
  const { initialTab, scriptId } = useGalleryStore((state) => state.request) ?? {}
  const userId = useAuthStore((state) => state.user?.id)
  // The key rebuilds the dialog, with its tab and its stack of pages, when the account or the
  // requested script changes, as from "u1/undefined" to "u1/s7". A request that differs only in
  // initialTab keeps the key, so a mounted gallery stays on its tab.
  return (
    <ScriptGalleryModal
      key={`${userId}/${scriptId}`}
      visible={open}
      onClose={onClose}
      initialTab={initialTab}
      initialScriptId={scriptId}
    />
  )
}

interface ScriptGalleryModalProps {
  visible: boolean
  onClose: () => void
  initialTab?: GalleryTab
  initialScriptId?: string
}

function ScriptGalleryModal({ visible, onClose, ...start }: ScriptGalleryModalProps) {
  const { t } = useI18n()
  // The dialog only asks to be closed, since visible belongs to the caller. While a holder from
  // holdGalleryOpen is unreleased, the request is dropped and the dialog stays.
  return (
    <Dialog open={visible} onOpenChange={() => mayCloseGallery() && onClose()}>
      <DialogContent size="lg" className="script-gallery" fillsNarrowWindow>
        <DialogHeader>
          <DialogTitle>{t('shellUi.globalModals.fallbackScriptGallery')}</DialogTitle>
          <DialogCloseButton />
        </DialogHeader>
        <Gallery {...start} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Both props only seed the state below. A later value has no effect until the key in ScriptGallery
 * mounts the component anew.
 */
function Gallery({ initialTab = 'templates', initialScriptId }: Omit<ScriptGalleryModalProps, 'visible' | 'onClose'>) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const installing = useInstallingMarker()
  const [tab, setTab] = useState(initialTab)
  // Signed out, a requested script is not put on the stack, and the gallery begins with its tabs.
  const { page, open, back } = usePages(
    initialScriptId && isSignedIn ? [{ type: 'detail', id: initialScriptId, isLinked: true }] : [],
  )
  const onViewDetail = (id: string) => open({ type: 'detail', id })
  // Shared by the four account tabs. isShown turns false while a page covers them, because the
  // tabs are then hidden but stay mounted. Publishing starts from the user's own scripts, hence
  // the switch to myCustom.
  const list = { isShown: !page, onViewDetail, onStartPublishing: () => setTab('myCustom') }
  // The Record type demands an entry for each GalleryTab. Only the chosen element is rendered, so
  // changing tabs unmounts the previous one and its local state is lost.
  const tabs: Record<GalleryTab, ReactNode> = {
    templates: <BuiltinTemplatesTab installing={installing} onLoad={(id) => void installGalleryScript(id)} />,
    myCustom: (
      <MyCustomScriptsTab
        onPublish={(script) => (isSignedIn ? open({ type: 'publish', script }) : setTab('published'))}
      />
    ),
    community: <CommunityTab {...list} />,
    favorites: <FavoritesTab {...list} />,
    shared: <SharedWithMeTab {...list} />,
    published: <PublishedTab {...list} onManage={(script) => open({ type: 'manage', script })} />,
  }

  // A sign-in starts the gallery anew, and should lead back to the tab that asked for it.
  useEffect(() => {
    // Keeps the shared request in step with the tab while signed out. Signing in changes the user
    // id and with it the key, and the new mount takes this tab as its initialTab. The request
    // written here has no scriptId, so an earlier one is dropped.
    if (!isSignedIn) openScriptGallery({ initialTab: tab })
  }, [isSignedIn, tab])

  // Given to linked details only. The reason "not-found" blames the link, any other reason is told
  // as a failed load, and both take the page off the stack.
  function leaveLinkedScript(reason: string): void {
    const isGone = reason === 'not-found'
    notify.error(
      t(isGone ? 'accountUi.community.share.linkUnavailable' : 'accountUi.community.gallery.detailLoadFailed'),
    )
    back()
  }

  // The tab is changed beneath the publishing page before that page closes, so the user lands
  // among the published scripts and not on the tab they came from.
  function showPublished(): void {
    setTab('published')
    back()
  }

  return (
    <>
      <div className="gallery-page" hidden={!!page}>
        <Tabs value={tab} onValueChange={setTab} className="gallery-page">
          <TabList aria-label={t('shellUi.globalModals.fallbackScriptGallery')} className="script-gallery__tabs">
            {TABS.map((value) => (
              <Tab key={value} value={value}>
                {t(`accountUi.community.gallery.${value}`)}
              </Tab>
            ))}
          </TabList>
          <TabPanel value={tab} className="gallery-page">
            {isSignedIn || LOCAL_TABS.includes(tab) ? tabs[tab] : <SignInToCommunity />}
          </TabPanel>
        </Tabs>
      </div>
      {page?.type === 'detail' && (
        <ScriptDetail
          scriptId={page.id}
          isInstalling={installing === page.id}
          onInstall={() => void installGalleryScript(page.id)}
          onViewAuthor={(id) => open({ type: 'author', id })}
          onUnavailable={page.isLinked ? leaveLinkedScript : undefined}
          onBack={back}
        />
      )}
      {page?.type === 'author' && <AuthorPage authorId={page.id} onViewDetail={onViewDetail} onBack={back} />}
      {page?.type === 'publish' && <PublishScriptPage script={page.script} onPublished={showPublished} onBack={back} />}
      {page?.type === 'manage' && (
        <PublishedScriptPage script={page.script} onOpenInStudio={openInStudio} onBack={back} />
      )}
    </>
  )
}

/** When the last page closes, the focus returns to the row that opened the first, or to the tabs if that has gone. */
function usePages(initial: Page[]) {
  // Only the last entry is drawn: with a detail and then an author on the stack, the author shows,
  // and going back uncovers the detail. Entries are told apart by object identity, so the same
  // script may be on the stack twice.
  const [pages, setPages] = useState(initial)
  const opener = useRef<Element | null>(null)
  const page = pages.at(-1)
  // This has to wait for the render, since the row sits in a hidden container until the last page
  // is gone and can't take focus there. A stack that began with a linked script has no opener, so
  // the focus is left alone.
  useEffect(() => {
    if (page || !(opener.current instanceof HTMLElement)) return
    const chosenTab = document.querySelector<HTMLElement>('.script-gallery__tabs [aria-selected="true"]')
    const successor = opener.current.isConnected ? opener.current : chosenTab
    successor?.focus()
  }, [page])
  return {
    page,
    open: (next: Page) => {
      // Noted for the first page only. A later page is opened from inside another page, and that
      // element will be gone when the stack is empty.
      if (!page) opener.current = document.activeElement
      setPages([...pages, next])
    },
    // A page may call this when its request ends, which can be after the user has gone on to another.
    back: () => setPages((now) => now.filter((other) => other !== page)),
  }
}
