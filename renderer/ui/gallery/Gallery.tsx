/*
 * Puts the gallery's sections on one page, each under its title and a short note. The words come
 * in once from the caller and go unchanged to each section, so the sections hold sample state but
 * do not choose the wording they are given.
 */
import type { ComponentType } from 'react'
import { TitleTooltips } from '..'
import { Buttons } from './Buttons'
import { Choices } from './Choices'
import { Containers } from './Containers'
import { Empty } from './Empty'
import { Entry } from './Entry'
import { Floating } from './Floating'
import { Lists } from './Lists'
import type { SectionProps } from './samples'
import { Status } from './Status'
import './gallery.css'

/**
 * The order here is the order on the page. A title is also the React key and the data-section
 * attribute, so two sections must not share one.
 */
const SECTIONS: readonly (readonly [string, string, ComponentType<SectionProps>])[] = [
  ['Button', 'One primary a screen. The rest is quieter than its words.', Buttons],
  ['Text entry', 'The border carries the state. Help turns into the error.', Entry],
  ['Choices', 'Chosen is filled; a hairline is not.', Choices],
  ['What floats', 'A stronger edge and a shadow. Nothing else has them.', Floating],
  ['Lists to search', 'From about twelve choices on.', Lists],
  ['Status', 'Colour only where something needs a decision. Words say it first.', Status],
  ['Containers', 'A card is something to open. Text does not need one.', Containers],
  ['Empty and failed views', 'A sprite, what will be here, one way on.', Empty],
]

/** Every component in every state, for pictures, for tests, and for whoever builds a screen. */
export function Gallery({ words }: SectionProps) {
  // The component is unpacked under a capitalised name because JSX would take a lower-case one for
  // an HTML tag.
  return (
    <main className="gallery">
      <h1 className="unseen">Component kit</h1>
      <TitleTooltips />
      {SECTIONS.map(([title, note, Part]) => (
        <section key={title} data-section={title}>
          <header>
            <h2>{title}</h2>
            <p>{note}</p>
          </header>
          <Part words={words} />
        </section>
      ))}
    </main>
  )
}
