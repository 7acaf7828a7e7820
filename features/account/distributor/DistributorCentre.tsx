/*
 * Lets a member of the payout programme manage bank accounts, the payee contract and withdrawals.
 * The affiliate record decides first whether anything is shown; only then is `PayoutSections`
 * mounted, which fetches the payouts. That one answer feeds all the sections below it. Changes to
 * accounts are followed by a reload, while a new contract is put straight into the answer already
 * held.
 */
import { useState, type SubmitEvent } from 'react'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useAction, useAnswer } from '#app/kit/loading/useAnswer.ts'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { useAffiliateAccess } from '#features/account/affiliate.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { PayoutAccount, PayoutInfo } from '#packages/core/wire/distributor.ts'
import { distributorApi } from './distributorApi.ts'
import { PayeeContractForm } from './PayeeContractForm.tsx'
import { PayoutEstimate } from './PayoutEstimate.tsx'
import {
  describeCommissionRule,
  describePayoutAccount,
  describePayoutBreakdown,
  FEN_PER_YUAN,
  formatMoney,
  parseWithdrawWindow,
} from './payoutTexts.ts'

/** Shows nothing unless the service says that the user takes part in the payout programme. */
export function DistributorCentre() {
  const { t } = useI18n()
  const access = useAffiliateAccess()
  // Loading and failure also end here, so this screen stays silent about them.
  if (access.state !== 'ready') return null
  return (
    <SettingsSection title={t('configUi.distributor.title')} description={describeCommissionRule(access.centre)}>
      <SettingItem label={t('shellUi.invite.myCodeAria')}>
        {access.inviteCode || t('configUi.distributor.inviteCodeNotReady')}
      </SettingItem>
      <PayoutSections />
    </SettingsSection>
  )
}

/**
 * Owns the payouts and the `isAdding` flag. The flag sits here because two places open the account
 * form: the button under the list, and the contract form when there is no bank account to choose.
 */
function PayoutSections() {
  const { t } = useI18n()
  const { value: payouts, error, reload, replace } = useAnswer(distributorApi.getPayouts)
  const [isAdding, setAdding] = useState(false)
  // Without payouts, an error gives a retry and anything else renders nothing. The test is against
  // undefined, so an error with an empty message still counts.
  if (!payouts) return error !== undefined && <ErrorState message={error} onRetry={reload} />

  // Closes the form first, then fetches the payouts again, as the new account is not added to the
  // list by hand.
  function showAdded(): void {
    setAdding(false)
    reload()
  }
  return (
    <>
      <SettingsSection sub title={t('configUi.distributor.accountsTitle')}>
        {payouts.accounts.map((account) => (
          <AccountRow key={account.id} account={account} onDeleted={reload} />
        ))}
        {isAdding ? (
          <NewAccountForm onAdded={showAdded} onCancel={() => setAdding(false)} />
        ) : (
          <div className="account-form__buttons">
            <Button onClick={() => setAdding(true)}>{t('configUi.distributor.addAccount')}</Button>
          </div>
        )}
      </SettingsSection>
      <PayeeContractForm
        contract={payouts.contract}
        accounts={payouts.accounts}
        onChange={(contract) => replace({ ...payouts, contract })}
        onSigned={reload}
        onAddAccount={() => setAdding(true)}
      />
      <SettingsSection sub title={t('configUi.distributor.withdrawalsTitle')}>
        <NextWithdrawal info={payouts.info} />
        {payouts.withdrawals.map((withdrawal) => (
          <SettingItem
            key={withdrawal.id}
            label={formatShortDateTime(withdrawal.createdAt, { autoYear: true })}
            description={describePayoutBreakdown(withdrawal)}
          >
            {formatMoney(withdrawal.amount)}
          </SettingItem>
        ))}
      </SettingsSection>
    </>
  )
}

/**
 * One saved account with its delete button. The row does not remove itself: it goes when the
 * reload started by `onDeleted` returns a list without it.
 */
function AccountRow({ account, onDeleted }: { account: PayoutAccount; onDeleted: () => void }) {
  const { t } = useI18n()
  async function remove(): Promise<void> {
    const isConfirmed = await confirmDialog({
      message: t('configUi.distributor.deleteAccountConfirm'),
      confirmText: t('configUi.distributor.deleteAccount'),
      cancelText: t('common.cancel'),
      variant: 'danger',
    })
    if (!isConfirmed) return
    // The failure handler is the second argument of `then`, so it covers the request alone and not
    // an error thrown by `onDeleted`. A failure without a message gets the general text.
    await distributorApi
      .deleteDistributorWithdrawalAccount(account.id)
      .then(onDeleted, (failure) => notify.error(messageOf(failure) || t('configUi.distributor.deleteFailed')))
  }
  return (
    <SettingItem label={describePayoutAccount(account)}>
      <Button variant="ghost" onClick={() => void remove()}>
        {t('configUi.distributor.deleteAccount')}
      </Button>
    </SettingItem>
  )
}

/**
 * Collects the details of a bank account. After a success `onAdded` closes the form; after a
 * failure it stays open with what was typed and shows the error.
 */
function NewAccountForm({ onAdded, onCancel }: { onAdded: () => void; onCancel: () => void }) {
  const { t } = useI18n()
  // The keys serve three ends: they are the request's field names, the ends of the label keys and
  // the list from which the inputs are drawn. Renaming one means changing all of these.
  const [values, setValues] = useState({ accountName: '', bankName: '', accountNo: '' })
  const { run, isRunning, error } = useAction()
  function submit(event: SubmitEvent): void {
    event.preventDefault()
    // The type is fixed to `bank`, so an account added here is one that the contract form accepts.
    // `onAdded` is chained inside the action and therefore runs only once the service has accepted
    // the account.
    run(() => distributorApi.addDistributorWithdrawalAccount({ accountType: 'bank', ...values }).then(onAdded))
  }
  return (
    <form className="account-form" onSubmit={submit}>
      {(['accountName', 'bankName', 'accountNo'] as const).map((name, index) => (
        <Input
          key={name}
          required
          fullWidth
          autoFocus={index === 0}
          label={t(`configUi.distributor.${name}`)}
          value={values[name]}
          onChange={(event) => setValues({ ...values, [name]: event.target.value })}
        />
      ))}
      <div className="account-form__buttons">
        {error && <ErrorLine>{error}</ErrorLine>}
        <Button onClick={onCancel}>{t('common.cancel')}</Button>
        <Button type="submit" loading={isRunning}>
          {t('configUi.distributor.addAccount')}
        </Button>
      </div>
    </form>
  )
}

/**
 * Pairs an amount field with its payout estimate. Nothing is sent from here; the amount only feeds
 * the estimate.
 */
function NextWithdrawal({ info }: { info: PayoutInfo }) {
  const { t } = useI18n()
  // Kept as text, so that a half-typed number such as `12.` is not rewritten under the cursor. It
  // is turned into whole fen only for the estimate: `12.5` gives 1250, and an empty field gives 0.
  // The rounding matters because 0.29 * 100 comes out just under 29 in floating point.
  const [amount, setAmount] = useState('')
  // When no window can be read from the info, the field simply has no description.
  const days = parseWithdrawWindow(info)
  return (
    <>
      <SettingItem
        label={t('configUi.distributor.estimateAmount')}
        description={days && t('configUi.distributor.withdrawWindow', { ...days })}
      >
        <Input
          prefix="¥"
          inputMode="decimal"
          aria-label={t('configUi.distributor.estimateAmount')}
          value={amount}
          onChange={(event) => setAmount(event.target.value)}
        />
      </SettingItem>
      <PayoutEstimate amountFen={Math.round(Number(amount) * FEN_PER_YUAN)} info={info} />
    </>
  )
}
