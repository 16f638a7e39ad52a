/** What goes on in the field through which people are added. */
import { useLayoutEffect, useRef, useState } from 'react'
import type { Person } from '../../../lib/sharing/directory'
import { addressesIn, isValidEmail } from '../../../lib/sharing/emails'
import type { Recipients } from '../../../lib/sharing/share-state'
import {
  directoryNow,
  isStale,
  lookUpDirectoryEmails,
  refreshDirectory,
  whenDirectoryIdle,
  type PeopleDirectory,
} from '../../../state/people/directory'
import { rememberPeople } from '../../../state/people/names'
import type { TeamsState } from '../../../state/people/teams'
import { suggestionsFor, type Suggestion } from './suggestions'
import {
  isAddress,
  personOf,
  resolveTokens,
  type Held,
  type PickerRules,
  type Verdict,
} from './verdicts'

interface PickerInput {
  readonly value: Recipients
  readonly onChange: (value: Recipients) => void
  readonly directory: PeopleDirectory
  readonly teams: TeamsState
  readonly rules: PickerRules
}

/**
 * Keeps the old order and drops duplicates: [a, b] with [b, c] gives [a, b, c].
 */
const withNew = (list: readonly string[], more: readonly string[]): readonly string[] => [
  ...new Set([...list, ...more]),
]

export function usePicker({ value, onChange, directory, teams, rules }: PickerInput) {
  const [text, setText] = useState('')
  const [isOpen, setIsOpen] = useState(false)
  // -1 means that nobody was pointed at with keys or pointer.
  const [active, setActive] = useState(-1)
  const [isChecking, setIsChecking] = useState(false)
  /** Grows with each question. Answers to an earlier one count for nothing. */
  const run = useRef(0)
  const [refused, setRefused] = useState<Verdict['refused']>([])

  // Several changes may come before the next drawing. Each builds on the one before.
  const latest = useRef(value)
  // Runs after every drawing, so the owner's value has the last word, even if it turned a change
  // down.
  useLayoutEffect(() => {
    latest.current = value
  })
  // The ref is written before onChange. A second call before the next drawing then starts from the
  // first one's result instead of overwriting it.
  const change = (next: Partial<Recipients>) => {
    latest.current = { ...latest.current, ...next }
    onChange(latest.current)
  }
  const add = (people: readonly Person[], emails: readonly string[], teamIds: string[] = []) => {
    const before = latest.current
    rememberPeople(people.filter(({ email }) => email))
    const next = {
      teamIds: withNew(before.teamIds, teamIds),
      userIds: withNew(
        before.userIds,
        people.map(({ id }) => id),
      ),
      emails: withNew(before.emails, emails),
    }
    const lists = ['teamIds', 'userIds', 'emails'] as const
    // Merging only appends what is new, so equal lengths mean that nothing was added, and onChange
    // is spared.
    if (lists.some((list) => next[list].length !== before[list].length)) change(next)
  }
  const clear = () => {
    setText('')
    setActive(-1)
    setRefused([])
  }

  /** Asks the directory what it can't say at once. Whoever types on takes the question back. */
  async function resolve(held: Held): Promise<void> {
    // The number of this question. If it differs from run.current after the waiting, someone typed
    // or asked anew, and this answer is dropped.
    const mine = run.current
    // Reads the directory afresh, because the one passed to the hook is from an earlier drawing by
    // the time the waiting ends.
    const resolution = resolveTokens(held, directoryNow(), rules)
    if (resolution.kind === 'decided') return decide(resolution.verdict)
    setIsChecking(resolution.kind === 'wait')
    if (resolution.kind === 'back') return
    // The held value that comes back has its flag set already, so one check refreshes at most once
    // and looks up at most once. Without a question it just waits for requests under way.
    const { ask } = resolution
    if (ask?.kind === 'refresh') await refreshDirectory()
    if (ask?.kind === 'lookUp') await lookUpDirectoryEmails(ask.emails)
    await whenDirectoryIdle()
    if (mine === run.current) await resolve(resolution.held)
  }
  // Addresses that nobody could vouch for go back into the field and are listed as refused too.
  // The others leave the field, whether added or refused.
  function decide({ people, emails, unchecked, refused: not }: Verdict): void {
    setIsChecking(false)
    setText(unchecked.join(' '))
    setActive(-1)
    setRefused(not)
    add(people, emails)
  }
  function check(tokens: readonly string[]): void {
    run.current += 1
    setText(tokens.join(' '))
    setRefused([])
    void resolve({ tokens, isRefreshed: false, isLookedUp: false })
  }

  const options = suggestionsFor(text.trim(), value, directory, teams, rules)
  // With text in the field the first option is highlighted by default. In an empty field nothing
  // is, so a key pressed there adds nobody by accident. An index past the end of a shrunken list
  // falls back the same way.
  const highlighted = options[active] ?? (text.trim() ? options[0] : undefined)

  function choose(option: Suggestion): void {
    // A stale or truncated directory can't rule out that the address belongs to a colleague, so an
    // invite is checked before it is added. It returns ahead of clear(), as check() needs the text
    // to stay.
    const mustAsk = !rules.emailsOnly && (isStale(directory) || directory.truncated)
    if (option.kind === 'invite' && mustAsk) return check([option.email])
    if (option.kind === 'team') add([], [], [option.team.id])
    if (option.kind === 'person') add([option.person], [])
    if (option.kind === 'invite') add([], [option.email])
    clear()
  }

  /** Answers whether there was anything to take. */
  function commit(): boolean {
    // Tried in order: an option pointed at, several addresses, one address, the first match. The
    // default highlight isn't pointed at, so a fully typed address wins over a mere search hit.
    const pointed = options[active]
    const tokens = addressesIn(text)
    const [token = ''] = tokens
    const email = token.toLowerCase()
    if (pointed) choose(pointed)
    else if (tokens.length === 0) return false
    else if (tokens.length > 1) check(tokens)
    else if (isAddress(email, directory)) takeAddress(email)
    else if (options[0]) choose(options[0])
    else return false
    return true
  }

  // Prefers the matching option, so that choose() applies its own checks. Someone already added
  // has no option any more, and then the field is just emptied.
  function takeAddress(email: string): void {
    const person = rules.emailsOnly ? null : personOf(email, directory)
    const meant = options.find((option) =>
      person
        ? option.kind === 'person' && option.person.id === person.id
        : option.kind === 'invite',
    )
    const isChosen = value.emails.includes(email) || (person && value.userIds.includes(person.id))
    if (meant) choose(meant)
    else if (isChosen) clear()
    else check([email])
  }

  return {
    text,
    isOpen,
    setIsOpen,
    options,
    highlighted,
    setActive,
    isChecking,
    refused,
    choose,
    commit,
    change,
    type(next: string) {
      setText(next)
      setIsOpen(true)
      setActive(-1)
      setRefused([])
      // Makes a check under way drop its answer. That check will then never reach decide(), so
      // isChecking has to be reset here.
      run.current += 1
      setIsChecking(false)
    },
    move(step: 1 | -1) {
      setIsOpen(true)
      // With three options and none highlighted, down goes from -1 to 0 and up goes from 0 round
      // to 2.
      const from = highlighted ? options.indexOf(highlighted) : step === 1 ? -1 : 0
      if (options.length > 0) setActive((from + step + options.length) % options.length)
    },
    /** Answers false where the paste is a text like any other. */
    paste(pasted: string): boolean {
      // What was typed before goes first, because check() replaces the whole text with these
      // tokens.
      const tokens = [...addressesIn(text), ...addressesIn(pasted)]
      const isAlone = tokens.length < 2 && !pasted.includes('<')
      if (isAlone || !tokens.some(isValidEmail)) return false
      check(tokens)
      return true
    },
    /** An address that was typed to the end counts without a key. */
    leave() {
      setIsOpen(false)
      const [address = '', ...others] = addressesIn(text)
      const isWhole = others.length === 0 && isValidEmail(address)
      // Where only colleagues are allowed, the text stays in the field until it is committed with
      // intent.
      if (isWhole && (rules.emailsOnly || rules.allowExternal)) takeAddress(address.toLowerCase())
    },
  }
}

export type Picker = ReturnType<typeof usePicker>
