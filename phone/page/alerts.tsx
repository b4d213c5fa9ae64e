import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import type { AlertButton, Alerts, PromptAnswer } from '../ports/alerts.ts';
import { Dialog } from './dialogs/DialogFrame.tsx';
import { colour, float, radius, space, type } from './dialogs/dialogTheme.ts';
import { Layer } from './dialogs/Layer.tsx';
import { ask, overlay } from './dialogs/overlay.tsx';
import { Button, type ButtonKind } from './dialogs/Pressable.tsx';
import { useRest } from './dialogs/useRest.ts';
import { turns } from './inTurn.ts';

const TOAST_MS = 2000;
/** Letters. Some failures quote all that a server sent: drawing that would stop the page. */
const LONGEST_MESSAGE = 5000;
const OK: AlertButton[] = [{ text: 'OK' }];
let sayButton = (text: string) => text;

/** The app speaks another language than it names its buttons in. */
export function speakButtons(say: (text: string) => string): void {
  sayButton = say;
}

export function createAlerts(): Alerts {
  const inTurn = turns();
  const toastInTurn = turns();
  return {
    show: (title, message, buttons = OK, { cancelable } = {}) =>
      inTurn(() => ask<number>((answer) => <Alert {...{ title, message, buttons, cancelable, answer }} />)),
    prompt: (title, message, options) =>
      inTurn(() => ask<PromptAnswer>((answer) => <Prompt {...{ title, message, options, answer }} />)),
    async toast(text) {
      toastInTurn(async () => {
        const toast = overlay(<Toast text={text} />);
        await new Promise((resolve) => setTimeout(resolve, TOAST_MS));
        toast.close();
      });
    },
  };
}

interface AlertProps {
  title: string;
  message: string | undefined;
  buttons: AlertButton[];
  cancelable: boolean | undefined;
  answer(index: number): void;
}

function Alert({ title, message = '', buttons, cancelable, answer }: AlertProps) {
  const isResting = useRest();
  const close = cancelable ? () => answer(-1) : buttons.length === 1 ? () => answer(0) : undefined;
  return (
    <Dialog
      title={title}
      message={message.length > LONGEST_MESSAGE ? `${message.slice(0, LONGEST_MESSAGE)}…` : message}
      onClose={isResting ? undefined : close}
      actions={<Buttons buttons={buttons} isResting={isResting} onPress={answer} />}
    />
  );
}

interface ButtonsProps {
  buttons: AlertButton[];
  isResting: boolean;
  onPress(index: number): void;
}

function Buttons({ buttons, isResting, onPress }: ButtonsProps) {
  const main = buttons.findLastIndex((button) => !button.style || button.style === 'default');
  const kind = (button: AlertButton, index: number): ButtonKind =>
    button.style === 'destructive' ? 'danger' : index === main ? 'main' : 'quiet';
  return buttons.map((button, index) => (
    <Button
      label={sayButton(button.text)}
      key={index}
      kind={kind(button, index)}
      isResting={isResting}
      onPress={() => onPress(index)}
    />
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
  const isResting = useRest();
  const press = (button: number) => !isResting && answer({ button, text });
  const main = buttons.findLastIndex((button) => button.style !== 'cancel');
  return (
    <Dialog
      title={title}
      message={message}
      onClose={() => press(-1)}
      actions={<Buttons buttons={buttons} isResting={isResting} onPress={press} />}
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

function Toast({ text }: { text: string }) {
  return (
    <Layer>
      <View style={styles.toast}>
        <Text style={[type.strong, styles.toastText]}>{text}</Text>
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
    ...float,
  },
  toastText: { textAlign: 'center' },
});
