import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { closeArtifact, openArtifact } from '../../state/artifacts/opened'
import { isArtifactTipOpen } from '../../state/onboarding'
import { FirstArtifactTip } from './FirstArtifactTip'

test('the tip waits until the artifact no longer covers what it points at', async () => {
  openArtifact({ id: 'a', path: '/p/index.html' })
  isArtifactTipOpen.set(true)
  render(<FirstArtifactTip anchor={document.body} isHidden={false} />)
  expect(screen.queryByText('Got it')).toBeNull()
  act(closeArtifact)
  expect(await screen.findByText('Got it')).toBeTruthy()
})
