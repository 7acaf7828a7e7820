/*
 * Shows a script's comments as nested threads, with one composer that serves both new comments and
 * replies. The comments come in through props and are not changed here: after a like or a deletion
 * the open script is loaded again and brings the new list. One actions object, made at the top, is
 * handed down through the recursive list, so a reply at any depth picks its target in the same
 * composer.
 */
import { ThumbsUp } from 'lucide-react'
import { useRef, useState, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { COMMUNITY_LIMITS, type CommunityComment } from '#packages/core/wire/community.ts'
import { formatCommunityDate, nameOf } from '#scripts/community/communityLabels.ts'
import { PersonAvatar } from '#scripts/community/CommunityPage.tsx'
import { reloadOpenDetail, useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'

/**
 * A fourth reply brings the button that hides them. Up to three are shown without it.
 */
const MAX_REPLIES_WITHOUT_COLLAPSE = 3

interface ScriptCommentsProps {
  scriptId: string
  /** The script's author may delete every comment, anybody else only their own. */
  authorId: string
  comments: CommunityComment[]
}

export function ScriptComments({ scriptId, authorId, comments }: ScriptCommentsProps) {
  const { t } = useI18n()
  const userId = useAuthStore((state) => state.user?.id)
  const [text, setText] = useState('')
  // The comment being answered. While undefined, the text is posted as a comment of its own.
  const [target, setTarget] = useState<CommunityComment>()
  const inputRef = useRef<HTMLTextAreaElement>(null)
  const publishing = useAction()
  // Registers the text as unsaved while it holds more than blanks, and gives the way to drop it.
  useUnsavedContent(text.trim() !== '', {
    reason: 'script-comment',
    description: t('accountUi.community.comments.unsaved'),
    discard: () => setText(''),
  })
  // Read once per render without subscribing, since just the functions are needed and no state.
  const { postComment, likeComment, deleteComment } = useCommunityStore.getState()

  // The answer has three cases. "deleted" drops the target but keeps the text, which can then be
  // posted as a comment of its own. Another truthy answer removes what was sent from the start of
  // the box: if "Hi" was sent and the box now holds "Hi there", " there" stays. A falsy one leaves
  // both text and target for another try.
  async function publish(): Promise<void> {
    // The button is disabled for blank text, but Enter gets here without it.
    if (!text.trim()) return
    const outcome = await postComment(scriptId, text.trim(), target?.id)
    if (outcome === 'deleted') {
      notify.error(t('accountUi.community.comments.deleted'))
      setTarget(undefined)
    } else if (outcome) {
      // What was typed while the comment was on its way is the start of the next one.
      setText((typed) => (typed.startsWith(text) ? typed.slice(text.length) : typed))
      setTarget(undefined)
    } else notify.error(t('accountUi.community.comments.publishFailedLogin'))
  }

  function publishOnEnter(event: KeyboardEvent): void {
    // Shift+Enter keeps its line break, and an Enter that confirms a word in an input method must
    // not post a half-written comment.
    if (event.key !== 'Enter' || event.shiftKey || isComposingKeyEvent(event)) return
    // Without this, Enter would also put a line break into the box.
    event.preventDefault()
    publishing.run(publish)
  }

  // Takes a request that has already started. The key is translated on failure alone.
  async function finish(change: Promise<boolean>, failureKey: string): Promise<void> {
    if (await change) reloadOpenDetail(scriptId)
    else notify.error(t(failureKey))
  }

  const actions: CommentActions = {
    onReply(comment) {
      setTarget(comment)
      // The button clicked may be far down the list, so the focus moves to the box, ready for
      // typing.
      inputRef.current?.focus()
    },
    onLike: (id) => void finish(likeComment(id), 'accountUi.community.comments.likeFailed'),
    onDelete: (id) => void finish(deleteComment(id), 'accountUi.community.common.deleteFailed'),
    // Signed out, userId is undefined and matches neither id, so no delete button is shown.
    mayDelete: (comment) => userId === comment.userId || userId === authorId,
  }
  const mode = target ? 'reply' : 'comment'
  return (
    <section className="community-section">
      <h4>{t('accountUi.community.comments.title', { count: comments.length })}</h4>
      {target && (
        <p className="community-line community-note">
          {t('accountUi.community.comments.replyTo', { name: nameOf(target.user) })}
          <IconButton
            size="xs"
            icon={<CloseIcon size="sm" />}
            aria-label={t('accountUi.community.comments.cancelReplyAria')}
            onClick={() => setTarget(undefined)}
          />
        </p>
      )}
      <div className="comment-composer">
        <Textarea
          ref={inputRef}
          fullWidth
          autoResize
          rows={2}
          maxRows={8}
          maxLength={COMMUNITY_LIMITS.commentLength}
          aria-label={t(`accountUi.community.comments.${mode}Aria`)}
          placeholder={t(`accountUi.community.comments.${mode}Placeholder`)}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={publishOnEnter}
        />
        <Button
          variant="secondary"
          disabled={!text.trim()}
          loading={publishing.isRunning}
          onClick={() => publishing.run(publish)}
        >
          {t(target ? 'accountUi.community.comments.reply' : 'accountUi.community.comments.publish')}
        </Button>
      </div>
      {comments.length === 0 ? (
        <p className="community-note">{t('accountUi.community.comments.empty')}</p>
      ) : (
        <CommentList comments={comments} actions={actions} />
      )}
    </section>
  )
}

interface CommentActions {
  onReply: (comment: CommunityComment) => void
  onLike: (id: string) => void
  onDelete: (id: string) => void
  mayDelete: (comment: CommunityComment) => boolean
}

/**
 * Calls CommentThread, which calls this again for its replies, so the nesting follows the data to
 * any depth.
 */
function CommentList({ comments, actions }: { comments: CommunityComment[]; actions: CommentActions }) {
  return (
    <ul>
      {comments.map((comment) => (
        <CommentThread key={comment.id} comment={comment} actions={actions} />
      ))}
    </ul>
  )
}

/**
 * A deleted comment keeps its place with a notice and without buttons, because its replies are
 * still shown beneath it.
 */
function CommentThread({ comment, actions }: { comment: CommunityComment; actions: CommentActions }) {
  const { t } = useI18n()
  const { user, content, createdAt, deletedAt, replies } = comment
  // Kept by each thread for its own replies. The toggle also shows whenever they are hidden, so if
  // a reload leaves three or fewer, they can still be opened.
  const [isExpanded, setIsExpanded] = useState(true)
  const name = nameOf(user) || t('accountUi.community.comments.anonymous')
  return (
    <li className="comment">
      <PersonAvatar name={name} avatar={user.avatar} />
      <div className="comment__body">
        <p className="community-line">
          <b>{name}</b>
          <time className="community-note">
            {formatCommunityDate(createdAt, { hour: '2-digit', minute: '2-digit' })}
          </time>
        </p>
        {deletedAt ? (
          <p className="community-note">{t('accountUi.community.comments.deleted')}</p>
        ) : (
          <>
            <p className="community-text">{content}</p>
            <CommentButtons comment={comment} actions={actions} />
          </>
        )}
        {isExpanded && replies.length > 0 && <CommentList comments={replies} actions={actions} />}
        {(!isExpanded || replies.length > MAX_REPLIES_WITHOUT_COLLAPSE) && (
          <div className="comment__buttons">
            <Button variant="ghost" size="xs" aria-expanded={isExpanded} onClick={() => setIsExpanded(!isExpanded)}>
              {isExpanded
                ? t('accountUi.community.comments.collapseReplies')
                : t('accountUi.community.comments.expandReplies', { count: replies.length })}
            </Button>
          </div>
        )}
      </div>
    </li>
  )
}

/**
 * Deleting takes two clicks on the same button: the first turns it into a confirmation, the second
 * deletes. Moving the focus away takes the confirmation back, so a later single click cannot
 * delete.
 */
function CommentButtons({ comment, actions }: { comment: CommunityComment; actions: CommentActions }) {
  const { t } = useI18n()
  const [isConfirming, setIsConfirming] = useState(false)
  return (
    <div className="comment__buttons">
      <Button
        variant="ghost"
        size="xs"
        icon={<Icon icon={ThumbsUp} size="sm" />}
        aria-label={t('accountUi.community.comments.likeAria')}
        onClick={() => actions.onLike(comment.id)}
      >
        {comment.likes > 0 && comment.likes}
      </Button>
      <Button variant="ghost" size="xs" onClick={() => actions.onReply(comment)}>
        {t('accountUi.community.comments.reply')}
      </Button>
      {actions.mayDelete(comment) && (
        <Button
          variant={isConfirming ? 'danger' : 'ghost'}
          size="xs"
          onClick={() => (isConfirming ? actions.onDelete(comment.id) : setIsConfirming(true))}
          onBlur={() => setIsConfirming(false)}
        >
          {t(isConfirming ? 'accountUi.community.comments.confirmDelete' : 'accountUi.community.common.delete')}
        </Button>
      )}
    </div>
  )
}
