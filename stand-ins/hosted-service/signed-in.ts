import type { Call } from '../../node/http/calls'
import { refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import type { Account, Accounts } from './accounts'
import type { Tokens } from './tokens'

type ForAccount = (account: Account, call: Call) => Reply | Promise<Reply>

/** Lets a request pass whose access token names somebody, and says who it is. */
export const forSignedIn =
  (accounts: Accounts, tokens: Tokens) => (act: ForAccount) => (call: Call) => {
    const account = accounts.get(tokens.accountOf(call.headers.authorization) ?? '')
    return account ? act(account, call) : refuse(401, 'The access token is not valid.')
  }
