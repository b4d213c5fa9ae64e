import { useEffect, useState } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { colour, type } from '../../../design/theme.ts';

interface Props {
  /** Texts to type, one after another. */
  textArray: readonly string[];
  /** Milliseconds between two characters. */
  speed?: number;
  /** Starts again after the last text. */
  loop?: boolean;
  /** Pause in milliseconds: before the first text, after each text, and between two rounds. */
  delay?: number;
  textStyle?: StyleProp<TextStyle>;
  cursorStyle?: StyleProp<ViewStyle>;
  containerStyle?: StyleProp<ViewStyle>;
}

interface Typed {
  /** Index of the text; -1 for an empty line. */
  index: number;
  length: number;
}

const BLANK: Typed = { index: -1, length: 0 };

/** Types texts automatically, with a blinking cursor. Later changes of texts and timing are ignored. */
export function TypeWriter(props: Props) {
  const { textArray, textStyle, cursorStyle, containerStyle } = props;
  const [typed, setTyped] = useState(BLANK);
  const [first] = useState(props);

  useEffect(() => typeTexts(first, setTyped), [first]);

  return (
    <View style={[styles.row, containerStyle]} aria-label={textArray.join(' ')}>
      <Text aria-hidden style={[styles.text, textStyle]}>
        {textArray[typed.index]?.slice(0, typed.length)}
      </Text>
      <View style={[styles.cursor, cursorStyle]} />
    </View>
  );
}

/** Types until the returned function is called. */
function typeTexts({ textArray, speed = 300, loop = false, delay = 40 }: Props, show: (typed: Typed) => void) {
  let typed = BLANK;
  let timer = setTimeout(next, delay);
  const set = (now: Typed) => {
    typed = now;
    show(now);
  };

  function next() {
    const last = typed.index === textArray.length - 1;
    if (last && !loop) return;
    set(last ? BLANK : { index: typed.index + 1, length: 0 });
    timer = last ? setTimeout(next, delay) : setTimeout(addCharacter, speed);
  }

  function addCharacter() {
    set({ ...typed, length: typed.length + 1 });
    const whole = typed.length >= (textArray[typed.index]?.length ?? 0);
    timer = whole ? setTimeout(next, delay) : setTimeout(addCharacter, speed);
  }

  return () => clearTimeout(timer);
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap' },
  text: { ...type.chat },
  cursor: {
    width: 20,
    height: 20,
    marginTop: 12,
    borderRadius: 10,
    backgroundColor: colour.text,
    animationDuration: '604ms',
    animationIterationCount: 'infinite',
    animationTimingFunction: 'step-end',
    animationKeyframes: { '0%': { opacity: 1 }, '50%': { opacity: 0 } },
  },
});
