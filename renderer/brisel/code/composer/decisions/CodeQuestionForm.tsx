/*
 * Asks a set of questions and sends the answers together. Open answers live in a kept form under
 * the set's id, private ones in the card's state alone, and `answers` joins the two for the
 * fields, the check for completeness and the sending. The kept form is forgotten only once
 * `onAnswer` has succeeded, so a failure leaves everything in place beside the error.
 */
import { useId, useState } from 'react'
import { useKeptForm } from '../../../../lib/drafts/use-kept-form'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Input, Radio, RadioGroup } from '../../../../ui'
import type { PendingQuestion } from '../../../api/coding/records/session'
import { CodeDecisionTray } from './CodeDecisionTray'
import './decisions.css'

/** One answer for each question, by the question's id. */
export type QuestionAnswers = Readonly<Record<string, readonly [string]>>

type Question = PendingQuestion['questions'][number]

interface CodeQuestionFormProps {
  readonly question: PendingQuestion
  readonly busy: boolean
  readonly onAnswer: (answers: QuestionAnswers) => Promise<unknown>
}

/** What a private answer says goes with the form: each set of questions has one of its own. */
export const CodeQuestionForm = (props: CodeQuestionFormProps) => (
  <QuestionCard key={props.question.id} {...props} />
)

type Answers = Readonly<Record<string, string>>

function QuestionCard({ question, busy, onAnswer }: CodeQuestionFormProps) {
  const t = useTexts('code')
  const { questions } = question
  // The set's id is part of the key, so answers to one set never turn up in another.
  const written = useKeptForm<Answers>(`code answers ${question.id}`, () => ({}), [])
  // Gone when the card unmounts, whereas open answers can be found again by the next card for the
  // same set.
  const [secrets, setSecrets] = useState<Answers>({})
  const answers = { ...written.form, ...secrets }
  const { isBusy, error, run } = useAct()
  const isSending = busy || isBusy
  const answerTo = ({ id }: Question): string => answers[id] ?? ''
  // An answer of spaces alone counts as none. Until each question has one, the button stays
  // disabled.
  const isComplete = questions.every((one) => answerTo(one).trim() !== '')

  const submit = () => {
    // Repeats the button's own condition, so that no other way of submitting the form sends twice
    // or sends gaps.
    if (isSending || !isComplete) return
    // Trims only what is sent: ' k ' goes out as 'k' while the field keeps its spaces.
    // `Object.fromEntries` loses the one-element tuple type, hence the cast below.
    const given = questions.map((one) => [one.id, [answerTo(one).trim()]] as const)
    void run(async () => {
      await onAnswer(Object.fromEntries(given) as QuestionAnswers)
      // Must stay after the await: a rejection skips it, and the person can try again without
      // writing anew.
      written.forget()
    }, t('question.error'))
  }
  return (
    <CodeDecisionTray
      label={t('question.label')}
      asks={questions.map((one) => one.question).join(' ')}
      kind={t('question.kind', { count: questions.length })}
      icon="person"
      actions={{
        leading: error && (
          <span className="decision-error" role="alert">
            {error}
          </span>
        ),
        primary: {
          type: 'submit',
          label: t(isSending ? 'question.sending' : 'question.continue'),
          disabled: isSending || !isComplete,
        },
      }}
      onSubmit={submit}
    >
      {questions.map((one) => (
        <QuestionGroup
          key={one.id}
          question={one}
          answer={answerTo(one)}
          disabled={isSending}
          onAnswer={(answer) => {
            // Setting state replaces the whole object, so the other private answers are spread in
            // first. `change` is given just the one field.
            if (one.isSecret) setSecrets({ ...secrets, [one.id]: answer })
            else written.change({ [one.id]: answer })
          }}
        />
      ))}
    </CodeDecisionTray>
  )
}

const MAX_ANSWER_LENGTH = 8000

interface QuestionGroupProps {
  readonly question: Question
  readonly answer: string
  readonly disabled: boolean
  readonly onAnswer: (answer: string) => void
}

function QuestionGroup({ question, answer, disabled, onAnswer }: QuestionGroupProps) {
  const t = useTexts('code')
  const legendId = useId()
  const { isSecret, isOther } = question
  // Nobody's secret is one of a few that everybody can read.
  const options = isSecret ? [] : question.options
  // A question has one answer string, whether picked or written, and this decides where it shows.
  // 'Blue' marks its radio and leaves the text field empty; 'Green', which is no option, fills the
  // field and marks no radio.
  const isOption = options.some(({ label }) => label === answer)
  // `options` is already empty for a secret. 'Own answer' is said only where there are options to
  // differ from.
  const caption = isSecret
    ? 'question.privateAnswer'
    : options.length > 0
      ? 'question.ownAnswer'
      : 'question.yourAnswer'
  // The text field appears for a secret, for a question that allows other answers, and where there
  // are no options, so no question is left without a way to answer it.
  return (
    <fieldset className="decision-group" disabled={disabled}>
      <legend id={legendId} className="decision-question">
        {question.question}
      </legend>
      {options.length > 0 && (
        <RadioGroup
          className="decision-options"
          aria-labelledby={legendId}
          disabled={disabled}
          value={isOption ? answer : ''}
          onValueChange={onAnswer}
        >
          {options.map(({ label, description }) => (
            <Radio key={label} value={label} size="sm" indicator="end" className="decision-option">
              <b>{label}</b> {description && <span className="decision-second">{description}</span>}
            </Radio>
          ))}
        </RadioGroup>
      )}
      {(isSecret || isOther || options.length === 0) && (
        <label className="decision-own">
          {t(caption)}
          <Input
            type={isSecret ? 'password' : 'text'}
            autoComplete="off"
            maxLength={MAX_ANSWER_LENGTH}
            value={isOption ? '' : answer}
            onChange={onAnswer}
          />
        </label>
      )}
    </fieldset>
  )
}
