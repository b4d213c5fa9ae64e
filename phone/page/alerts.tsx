/*
 * Shows alerts, prompts and toasts over the page, and turns the user's choice into a promise.
 * Alerts and prompts share one queue: a request waits for its turn, then until typing has paused,
 * and only then draws its dialog, whose buttons answer with their index. Toasts have a queue of
 * their own and close by time. Closing an alert without a button gives -1 or the index of a button
 * that stands for it, depending on the buttons and on `cancelable`.
 */
import { useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { Button } from '../../design/Button.tsx';
import { Dialog } from '../../design/Dialog.tsx';
import { Text } from '../../design/Text.tsx';
import { colour, elevation, radius, space, type } from '../../design/theme.ts';
import { t } from '../../design/translation.ts';
import type { AlertButton, Alerts, PromptAnswer } from '../ports/alerts.ts';
import { inTurn } from '../ports/inTurn.ts';
import { NO_ANSWER } from '../ports/PendingCalls.ts';
import { type ConnectionState, connection } from './connection.ts';
import { Layer } from './dialogs/Layer.tsx';
import { ask, overlay } from './dialogs/overlay.tsx';
import { IsAlert } from './dialogs/PressGuard.tsx';
import { useJustOpened } from './dialogs/useJustOpened.ts';

const TOAST_MS = 2000;
const TYPING_RESTS_MS = 500;
/** In characters. Some errors contain a whole server response, which would freeze the page. */
const LONGEST_MESSAGE = 5000;

/** The answer to a dialog that was closed without a button. */
const CLOSED = -1;
const GONE: ConnectionState[] = ['lost', 'replaced'];
/** What browsers say of code that they could not load. */
const UNLOADED = /dynamically imported module|importing a module script failed/i;

/** Callers pass translated texts. */
export function createAlerts(): Alerts {
  return {
    async show(title, message, buttons = [{ text: t('OK') }], { cancelable } = {}) {
      // A notice says already that the device has ended, or that another window has taken over.
      if (GONE.includes(connection.state) && isOfLoss(message)) return CLOSED;
      return whenTypingRests(() =>
        ask<number>((answer) => <Alert {...{ title, message, buttons, cancelable, answer }} />),
      );
    },
    prompt: (title, message, options) =>
      whenTypingRests(() => ask<PromptAnswer>((answer) => <Prompt {...{ title, message, options, answer }} />)),
    async toast(text) {
      // Not awaited, so the caller goes on at once. The two seconds count from when the toast is
      // drawn: three toasts asked for together take about six.
      inTurn('toasts', async () => {
        const toast = overlay(<Toast text={text} />);
        await new Promise((resolve) => setTimeout(resolve, TOAST_MS));
        toast.close();
      });
    },
  };
}

const isOfLoss = (message = '') =>
  message.includes(NO_ANSWER) || message.includes(t(NO_ANSWER)) || UNLOADED.test(message);

/**
 * Before any typing, the wait below must end at once. With 0, an alert in the page's first half
 * second would be held back.
 */
let lastTyped = Number.NEGATIVE_INFINITY;
// Switches and sliders raise it as a plain `Event`.
const noteTyping = (event: Event) => {
  if (event instanceof InputEvent) lastTyped = performance.now();
};
// Capturing on the window comes before the handlers of elements, so one that stops the event can't
// hide the typing.
addEventListener('input', noteTyping, { capture: true });

/** One dialog after the other. It would take the letters that are just being typed, and a space would close it. */
function whenTypingRests<Answer>(show: () => Promise<Answer>): Promise<Answer> {
  return inTurn('alerts', async () => {
    // Checked again after each pause, since typing may go on: input at 1000 and 1300 ms holds the
    // dialog back until at least 1800. This happens inside the turn, so typing during the previous
    // dialog counts too.
    while (performance.now() < lastTyped + TYPING_RESTS_MS) await new Promise((resolve) => setTimeout(resolve, 50));
    return show();
  });
}

interface AlertProps {
  title: string;
  message: string | undefined;
  buttons: AlertButton[];
  cancelable: boolean | undefined;
  answer(index: number): void;
}

function Alert({ title, message = '', buttons, cancelable, answer }: AlertProps) {
  const isJustOpened = useJustOpened();
  const safe = safeAnswer(buttons, cancelable);
  // Undefined leaves Escape without effect. The same is passed while the alert has just opened, so
  // that a key meant for the page doesn't answer it.
  const close = safe === undefined ? undefined : () => answer(safe);
  return (
    <IsAlert value>
      <Dialog
        title={title}
        message={message.length > LONGEST_MESSAGE ? `${message.slice(0, LONGEST_MESSAGE)}…` : message}
        onClose={isJustOpened ? undefined : close}
        closesBeside={cancelable || buttons.length === 1}
        actions={<Buttons buttons={buttons} onPress={answer} />}
      />
    </IsAlert>
  );
}

/** The answer for Escape and the back button. Undefined when the user must choose a button. */
function safeAnswer(buttons: AlertButton[], cancelable: boolean | undefined): number | undefined {
  // The order matters: a cancelable alert gives -1 even with one button, and a single button is
  // the answer even when `cancelable` is false.
  if (cancelable) return CLOSED;
  if (buttons.length === 1) return 0;
  const cancel = buttons.findIndex(({ style }) => style === 'cancel');
  // With `cancelable` left out, "No" in the cancel style and "Yes" give 0. Without a cancel button
  // the search gives -1, which must not pass as an answer.
  return cancelable === false || cancel < 0 ? undefined : cancel;
}

interface ButtonsProps {
  buttons: AlertButton[];
  onPress(index: number): void;
}

function Buttons({ buttons, onPress }: ButtonsProps) {
  // The last plain button is emphasised: of "No" in the cancel style and "Yes", that is "Yes" at
  // 1. If none is plain, the index is -1 and no button becomes the main one.
  const main = buttons.findLastIndex((button) => !button.style || button.style === 'default');
  const kind = (button: AlertButton, index: number) =>
    button.style === 'destructive' ? 'danger' : index === main ? 'main' : 'quiet';
  return buttons.map((button, index) => (
    <Button share key={index} kind={kind(button, index)} autoFocus={button.autoFocus} onPress={() => onPress(index)}>
      {button.text}
    </Button>
  ));
}

interface PromptProps {
  title: string;
  message: string | undefined;
  options: Parameters<Alerts['prompt']>[2];
  answer(value: PromptAnswer): void;
}

function Prompt({ title, message, options, answer }: PromptProps) {
  const { buttons, placeholder, keyboard } = options;
  const [text, setText] = useState(options.text ?? '');
  const isJustOpened = useJustOpened();
  // Buttons, Enter and closing all pass through here, so none of them answers too early, and the
  // text is given even when the prompt is closed.
  const press = (button: number) => !isJustOpened && answer({ button, text });
  // Enter presses this button. Unlike the emphasised one it may be destructive, and if all have
  // the cancel style, Enter gives -1 as closing does.
  const main = buttons.findLastIndex((button) => button.style !== 'cancel');
  return (
    <Dialog
      title={title}
      message={message}
      onClose={() => press(CLOSED)}
      actions={<Buttons buttons={buttons} onPress={press} />}
    >
      <TextInput
        autoFocus
        selectTextOnFocus
        value={text}
        onChangeText={setText}
        onSubmitEditing={() => press(main)}
        placeholder={placeholder}
        placeholderTextColor={colour.secondaryText}
        inputMode={keyboard === 'numeric' ? 'decimal' : 'text'}
        aria-label={title}
        style={styles.field}
      />
    </Dialog>
  );
}

/**
 * It can't close itself: `toast` removes it through its overlay.
 */
function Toast({ text }: { text: string }) {
  return (
    <Layer>
      <View style={styles.toast}>
        <Text as="strong" style={styles.toastText}>
          {text}
        </Text>
      </View>
    </Layer>
  );
}

const styles = StyleSheet.create({
  field: {
    ...type.body,
    marginTop: space.s,
    padding: space.m,
    borderRadius: radius.m,
    borderWidth: 1.5,
    borderColor: colour.primary,
    backgroundColor: colour.field,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  toast: {
    alignSelf: 'center',
    marginTop: 'auto',
    marginBottom: 96,
    marginHorizontal: space.xl,
    paddingVertical: space.m,
    paddingHorizontal: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    backdropFilter: 'blur(12px)',
    ...elevation.float,
  },
  toastText: { textAlign: 'center' },
});
