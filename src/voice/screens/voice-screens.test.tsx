/*
 * Renders the voice screens over a real voice state whose actions are mocks. A press is therefore
 * counted but changes nothing, and each test moves the state by hand to see what the screens make
 * of it. The tests that need a session or a document render inside a signed-in core.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { SAFE_STATE } from '../../platform/range-media-control';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { createVoiceState, type VoiceState } from '../voice-state';
import { EarbudSection } from './EarbudSection';
import { RangeModeSection } from './RangeModeSection';
import { VoiceButton } from './VoiceButton';
import { VoicePanel } from './VoicePanel';

const voiceIn = (change: Partial<VoiceState> = {}) => {
  // The copy keeps the shared SAFE_STATE constant out of this test's state.
  const state = createVoiceState({ ...SAFE_STATE });
  state.set(change);
  return {
    state,
    pressVoice: vi.fn(),
    toggleRangeMode: vi.fn(),
    learnEarbudButton: vi.fn(),
    isRangeModeAvailable: () => false,
  };
};

// Presses counts the calls that one click causes. It is 0 while processing, because the button is
// disabled then; announcing is processing too, but it can be interrupted, so the click gets
// through.
test.each<[Partial<VoiceState>, label: string, presses: number]>([
  [{}, 'VOICE', 1],
  [{ listening: true, voicePhase: 'listening' }, 'STOP + SEND', 1],
  [{ voiceProcessing: true, voicePhase: 'processing' }, 'PROCESSING…', 0],
  [{ voiceProcessing: true, voicePhase: 'announcing' }, 'VOICE AGAIN', 1],
])('%j: the button says %s', (change, label, presses) => {
  const voice = voiceIn(change);
  render(<VoiceButton voice={voice} />);
  fireEvent.click(screen.getByRole('button', { name: label }));
  expect(voice.pressVoice).toHaveBeenCalledTimes(presses);
});

test('the panel follows the command and hides when all is said', () => {
  const voice = voiceIn({ listening: true, voiceElapsedMs: 2400 });
  voice.state.show('listening', 'Listening now.');
  const openProposal = vi.fn();
  renderIn(signedInApp().core, <VoicePanel onReview={openProposal} voice={voice} />);
  screen.getByText('LISTENING');
  // 2400 ms reads as 2.4 s, and the level is still null before the first reading.
  screen.getByText('2.4 s · Mic checking…');
  screen.getByText(/^Say, for example: “target 350 metres/);
  // The panel is already on screen, so a change of the store is wrapped in act to have it drawn
  // before the next check.
  act(() => voice.state.set({ voiceMeterDb: -38 }));
  screen.getByText('2.4 s · Mic -38.0 dB');
  act(() => voice.state.show('review', 'Review it.', 'load forty grains'));
  screen.getByText('Heard: “load forty grains”');
  fireEvent.click(screen.getByRole('button', { name: 'REVIEW PROPOSAL' }));
  expect(openProposal).toHaveBeenCalledOnce();
  act(() => voice.state.show('idle'));
  expect(screen.queryByRole('button')).toBeNull();
});

test('Range Mode says what it is, and both its buttons work', () => {
  const voice = voiceIn();
  const { core } = signedInApp();
  renderIn(
    core,
    <>
      <RangeModeSection voice={voice} />
      <EarbudSection voice={voice} />
    </>,
  );
  // Found while collapsed and kept, so the later checks show that the same line unfolds without a
  // click.
  const diagnostics = screen.getByRole('button', { name: /^If a press does nothing/ });
  expect(diagnostics.ariaExpanded).toBe('false');
  screen.getByText('Range Mode is explicitly disarmed.');
  fireEvent.click(screen.getByRole('button', { name: 'ARM RANGE MODE' }));
  fireEvent.click(screen.getByRole('button', { name: 'LEARN EARBUD BUTTON' }));
  expect([voice.toggleRangeMode, voice.learnEarbudButton].map((press) => press.mock.calls.length)).toEqual([
    1, 1,
  ]);

  // The mocked presses armed nothing, so the state that would follow them is set here.
  act(() => voice.state.set({ rangeModeArmed: true, earbudLearning: true }));
  screen.getByRole('button', { name: 'DISARM RANGE MODE' });
  const kept = /kept on this phone, and gives clicks only once the server is back/;
  // Being armed isn't enough for the warning: it stays away while the server is heard and appears
  // once it is lost.
  act(() => core.session.happened({ type: 'serverHeard' }));
  expect(screen.queryByText(kept)).toBeNull();
  act(() => core.session.happened({ type: 'serverLost' }));
  screen.getByText(kept);
  expect(diagnostics.ariaExpanded).toBe('true');
  expect(diagnostics.textContent).toContain('Native control: NOT REGISTERED');
  fireEvent.click(screen.getByRole('button', { name: 'PRESS YOUR EARBUD BUTTON NOW' }));
  // Still the one call from before, since the button is disabled while learning runs.
  expect(voice.learnEarbudButton).toHaveBeenCalledTimes(1);
});
