import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import type { AlertButton, Alerts, PromptAnswer } from '../ports/alerts.ts';
import { Dialog } from './dialogs/DialogFrame.tsx';
import { colour, float, radius, space, type } from './dialogs/dialogTheme.ts';
import { ask, overlay } from './dialogs/overlay.tsx';
import { Button, type ButtonKind } from './dialogs/Pressable.tsx';
import { turns } from './inTurn.ts';

const TOAST_MS = 2000;
const OK: AlertButton[] = [{ text: 'OK' }];

export function createAlerts(): Alerts {
  const inTurn = turns();
  const toastInTurn = turns();
  return {
    show: (title, message, buttons = OK, options = {}) =>
      inTurn(() =>
        ask<number>((answer) => (
          <Dialog
            title={title}
            message={message}
            onClose={options.cancelable ? () => answer(-1) : undefined}
            actions={<Buttons buttons={buttons} onPress={answer} />}
          />
        )),
      ),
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

function Buttons({ buttons, onPress }: { buttons: AlertButton[]; onPress(index: number): void }) {
  const main = buttons.findLastIndex((button) => !button.style || button.style === 'default');
  const kind = (button: AlertButton, index: number): ButtonKind =>
    button.style === 'destructive' ? 'danger' : index === main ? 'main' : 'quiet';
  return buttons.map((button, index) => (
    <Button label={button.text} key={index} kind={kind(button, index)} onPress={() => onPress(index)} />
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
  const main = buttons.findLastIndex((button) => button.style !== 'cancel');
  return (
    <Dialog
      title={title}
      message={message}
      onClose={() => answer({ button: -1, text })}
      actions={<Buttons buttons={buttons} onPress={(button) => answer({ button, text })} />}
    >
      <TextInput
        autoFocus
        selectTextOnFocus
        value={text}
        onChangeText={setText}
        onSubmitEditing={() => answer({ button: main, text })}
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
    <View style={styles.toastPlace}>
      <View style={styles.toast} role="status">
        <Text style={[type.strong, styles.toastText]}>{text}</Text>
      </View>
    </View>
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
    outlineStyle: 'none',
  } as object,
  toastPlace: {
    position: 'fixed',
    left: space.xl,
    right: space.xl,
    bottom: 96,
    zIndex: 10_000,
    alignItems: 'center',
    pointerEvents: 'none',
  } as object,
  toast: {
    paddingVertical: space.m,
    paddingHorizontal: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    backdropFilter: 'blur(12px)',
    ...float,
  } as object,
  toastText: { textAlign: 'center' },
});
