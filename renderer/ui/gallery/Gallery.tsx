import type { ReactNode } from 'react'
import { Buttons } from './Buttons'
import { Choices } from './Choices'
import { Containers } from './Containers'
import { Empty } from './Empty'
import { Entry } from './Entry'
import { Floating } from './Floating'
import { Lists } from './Lists'
import type { Samples } from './samples'
import { Status } from './Status'
import './gallery.css'

export interface SectionProps {
  readonly words: Samples
}

/** Every component in every state, for pictures, for tests, and for whoever builds a screen. */
export function Gallery({ words }: SectionProps) {
  return (
    <main className="gallery">
      <h1 className="unseen">Component kit</h1>
      <Section title="Button" note="One primary a screen. The rest is quieter than its words.">
        <Buttons words={words} />
      </Section>
      <Section title="Text entry" note="The border carries the state. Help turns into the error.">
        <Entry words={words} />
      </Section>
      <Section title="Choices" note="Chosen is filled; a hairline is not.">
        <Choices words={words} />
      </Section>
      <Section title="What floats" note="A stronger edge and a shadow. Nothing else has them.">
        <Floating words={words} />
      </Section>
      <Section title="Lists to search" note="From about twelve choices on.">
        <Lists words={words} />
      </Section>
      <Section
        title="Status"
        note="Colour only where something needs a decision. Words say it first."
      >
        <Status words={words} />
      </Section>
      <Section title="Containers" note="A card is something to open. Text does not need one.">
        <Containers words={words} />
      </Section>
      <Section title="Empty and failed views" note="A sprite, what will be here, one way on.">
        <Empty words={words} />
      </Section>
    </main>
  )
}

interface PartProps {
  readonly title: string
  readonly note: string
  readonly children: ReactNode
}

function Section({ title, note, children }: PartProps) {
  return (
    <section data-section={title}>
      <header>
        <h2>{title}</h2>
        <p>{note}</p>
      </header>
      {children}
    </section>
  )
}
