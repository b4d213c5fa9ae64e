import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectPhone } from '../../../phone/ports/phone.ts';
import { GEMMA_PROMPT } from '../../models/promptFormats.ts';
import { type EndpointKind, EngineSettings } from '../../services/engines/EngineSettings.ts';
import { EndpointEditor } from './EndpointEditor.tsx';
import { PersonaEditor } from './PersonaEditor.tsx';
import { PromptEditor } from './PromptEditor.tsx';
import { SavedEnginesSection } from './SavedEnginesSection.tsx';

/** Which button the user presses in the question. */
const answer = vi.fn(async () => 1);
connectPhone({ alerts: { show: answer } as never });

let settings: EngineSettings;
const onClose = vi.fn();
beforeEach(() => {
  settings = new EngineSettings();
  vi.spyOn(settings, 'change').mockImplementation(async (change) => settings.state.setState(change));
  onClose.mockClear();
});
afterEach(cleanup);

const press = (name: string) => fireEvent.click(screen.getByText(name));
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } });

test('an edited format keeps its line feeds, and a stored one can be deleted, if the user is sure', async () => {
  settings.state.setState({ prompts: [GEMMA_PROMPT] });
  render(<PromptEditor settings={settings} index={0} onClose={onClose} />);
  const field = screen.getByLabelText<HTMLTextAreaElement>('Input Prefix');
  expect(field.value).toContain('\n');
  type('Input Prefix', `${field.value}!`);
  press('Save Prompt');
  const input_prefix = `${GEMMA_PROMPT.input_prefix}!`;
  expect(settings.now.current.promptSettings).toMatchObject({ ...GEMMA_PROMPT, input_prefix });
  onClose.mockClear();
  answer.mockResolvedValueOnce(0);
  press('Delete');
  await vi.waitFor(() => expect(answer).toHaveResolved());
  expect(settings.now.prompts).toHaveLength(1);
  expect(onClose).not.toHaveBeenCalled();
  press('Delete');
  await vi.waitFor(() => expect(settings.now.prompts).toEqual([]));
});

test('an empty format is not saved, however it is called', () => {
  const { promptSettings } = settings.now.current;
  render(<PromptEditor settings={settings} index={-1} onClose={onClose} />);
  expect(screen.queryByText('Delete')).toBeNull();
  type('Prompt Name', 'Mine');
  press('Save Prompt');
  expect(screen.getByLabelText('System Prompt Start').getAttribute('aria-invalid')).toBe('true');
  expect(settings.now).toMatchObject({ prompts: [], current: { promptSettings } });
  expect(onClose).not.toHaveBeenCalled();
  press('Gemma');
  expect(screen.getByRole('button', { pressed: true }).textContent).toBe('Gemma');
  press('Save Prompt');
  expect(settings.now.prompts).toMatchObject([{ name: 'Mine', sys_prompt_start: GEMMA_PROMPT.sys_prompt_start }]);
  expect(onClose).toHaveBeenCalledOnce();
});

test.each([
  ['Close', 'Mine'],
  ['Cancel', ''],
])('after "%s" the name of a new format begins with "%s"', (way, name) => {
  const editor = (index: number | null) => <PromptEditor settings={settings} index={index} onClose={onClose} />;
  const { rerender } = render(editor(-1));
  type('Prompt Name', 'Mine');
  fireEvent.click(screen.getByRole('button', { name: way }));
  rerender(editor(null));
  rerender(editor(-1));
  expect(screen.getByLabelText<HTMLInputElement>('Prompt Name').value).toBe(name);
});

test('what is kept of one entry never shows for another of the same content', () => {
  const persona = { name: 'Tom', desc: '', profileImg: null };
  settings.state.setState({ personas: [persona, { ...persona }] });
  const editor = (index: number | null) => <PersonaEditor settings={settings} index={index} onClose={onClose} />;
  const { rerender } = render(editor(0));
  const name = () => screen.getByDisplayValue<HTMLInputElement>(/Tom/);
  fireEvent.change(name(), { target: { value: 'Tomás' } });
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  for (const [index, shown] of [
    [0, 'Tomás'],
    [1, 'Tom'],
  ] as const) {
    rerender(editor(null));
    rerender(editor(index));
    expect(name().value).toBe(shown);
    fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  }
});

test('an address that nobody can reach is refused', () => {
  render(<EndpointEditor settings={settings} kind="openai" index={-1} onClose={onClose} />);
  type('Endpoint', 'localhost:11434/v1');
  press('Save');
  expect(screen.getByLabelText('Endpoint').getAttribute('aria-invalid')).toBe('true');
  screen.getByText('It must begin with http:// or https://');
  expect(settings.now.endpoints.openai).toEqual([]);
});

test.each<[EndpointKind, saved: boolean]>([
  ['openai', false],
  ['claude', false],
  ['cohere', true],
])('without any entry, an endpoint of the kind %s is saved: %s', (kind, saved) => {
  render(<EndpointEditor settings={settings} kind={kind} index={-1} onClose={onClose} />);
  press('Save');
  expect(settings.now.current.type).toBe(saved ? kind : 'local');
  expect(settings.now.endpoints[kind]).toHaveLength(saved ? 1 : 0);
  expect(onClose).toHaveBeenCalledTimes(saved ? 1 : 0);
});

test('a new server gets no hidden JSON of another', () => {
  const editor = (index: number | null) => (
    <EndpointEditor settings={settings} kind="openai" index={index} onClose={onClose} />
  );
  const first = {
    title: '',
    apiEndpoint: 'http://one/v1/chat',
    apiKey: '',
    openAIModel: '',
    extraJson: '{"user":"me"}',
  };
  settings.state.setState({ endpoints: { ...settings.now.endpoints, openai: [first] } });
  const { rerender } = render(editor(0));
  press('Cancel');
  rerender(editor(null));
  rerender(editor(-1));
  press('Save');
  expect(settings.now.endpoints.openai).toEqual([first, { ...first, extraJson: '' }]);
});

test('a new server begins without the key of the last one, unless its editor was closed by mistake', () => {
  const editor = (index: number | null) => (
    <EndpointEditor settings={settings} kind="openai" index={index} onClose={onClose} />
  );
  const { rerender } = render(editor(-1));
  const openAgain = (index: number) => {
    rerender(editor(null));
    rerender(editor(index));
    return ['Endpoint', 'API Key'].map((label) => screen.getByLabelText<HTMLInputElement>(label).value);
  };
  const address = 'http://one/v1/chat';
  type('Endpoint', address);
  type('API Key', 'secret');
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(openAgain(-1)).toEqual([address, 'secret']);
  press('Save');
  expect(openAgain(-1)).toEqual([address, '']);
  press('Cancel');
  type('API Key', 'next');
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(openAgain(0)).toEqual([address, 'secret']);
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(openAgain(-1)).toEqual([address, 'next']);
  press('Cancel');
  expect(openAgain(-1)).toEqual([address, '']);
});

test("a saved engine doesn't get a server that is no longer among the choices", () => {
  const work = { title: 'Work', apiEndpoint: 'https://far/v1/chat', apiKey: 'old', openAIModel: '' };
  const { current, endpoints } = settings.now;
  const poet = { ...current, type: 'openai' as const, title: 'Poet', modelPath: work.apiEndpoint, apiKey: 'mine' };
  settings.state.setState({ savedEngines: [poet], endpoints: { ...endpoints, openai: [work] } });
  render(<SavedEnginesSection settings={settings} />);
  const pressButton = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
  pressButton('Edit: Poet');
  press('Work');
  pressButton('Close');
  settings.state.setState({ endpoints: { ...endpoints, openai: [{ ...work, apiKey: 'new' }] } });
  pressButton('Edit: Poet');
  expect(screen.getByRole('radio', { name: 'As saved' }).getAttribute('aria-checked')).toBe('true');
  press('Save');
  expect(settings.now.savedEngines).toEqual([poet]);
  pressButton('Edit: Poet');
  press('Work');
  press('Save');
  expect(settings.now.savedEngines).toEqual([{ ...poet, apiKey: 'new' }]);
});

test('editing a saved server keeps all other chats on the model of this computer', async () => {
  const local = { ...settings.now.current, modelPath: 'file:///documents/models/a.gguf' };
  const server = { ...local, type: 'openai' as const, modelPath: 'https://far/v1/chat/completions', title: 'Far' };
  settings.state.setState({ current: local, savedEngines: [{ ...server, attachedCharId: 'ann' }] });
  render(<SavedEnginesSection settings={settings} />);
  const edit = () => fireEvent.click(screen.getByRole('button', { name: /^Edit: / }));
  edit();
  press('Cancel');
  expect(settings.now.current).toEqual(local);
  edit();
  type('Name', 'Farther');
  press('Save');
  expect(settings.now.savedEngines).toEqual([{ ...server, attachedCharId: 'ann', title: 'Farther' }]);
  expect(settings.now.current).toEqual(local);
  // The one in use changes with it, unless it is for some characters. When read again, it is without its sampler.
  settings.state.setState({ current: server, savedEngines: [{ ...server, samplerPresetId: 'calm' }] });
  edit();
  type('Name', 'Farthest');
  press('Save');
  expect(settings.now.current).toMatchObject({ title: 'Farthest', modelPath: server.modelPath });
  settings.state.setState({ current: local });
  edit();
  press('Delete');
  await vi.waitFor(() => expect(settings.now).toMatchObject({ savedEngines: [], current: local }));
});
