import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../components/controls/Button.tsx';
import { Field } from '../../../components/controls/Field.tsx';
import { IconButton } from '../../../components/controls/IconButton.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { Text } from '../../../components/text/Text.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { colour, space } from '../../../components/theme/theme.ts';
import { type CharacterCreator, formatPrompt } from '../../../services/characters/creator/CharacterCreator.ts';
import { CREATOR_STEPS, type CreatorStep } from '../../../services/characters/creator/creatorSteps.ts';
import { STEP_TEXTS } from './stepTexts.ts';
import { Unfold } from './Unfold.tsx';

interface Props {
  creator: CharacterCreator;
  step: CreatorStep;
  onClose: () => void;
}

/** Keywords in, a text out. It stays open while the model writes. */
export function StepSheet({ creator, step, onClose }: Props) {
  const { t } = useTranslation();
  const { data, isBusy, engine } = useStore(creator.state);
  const { text, keywords, needs } = CREATOR_STEPS[step];
  const texts = STEP_TEXTS[step];
  const isMissing = !data[needs];
  const generate = async () => {
    if (await creator.generate(step)) onClose();
  };
  return (
    <Panel
      title={t(texts.title)}
      onClose={() => {
        if (!isBusy) onClose();
      }}
      actions={
        <Button share busy={isBusy} disabled={isMissing || !engine} onPress={() => void generate()}>
          {t(texts.button)}
        </Button>
      }
    >
      <View style={styles.parts}>
        <View style={styles.row}>
          <View style={styles.field}>
            <Field
              multiline
              label={t(texts.keywords)}
              hint={t(texts.explanation)}
              value={data[keywords]}
              onChangeText={(typed) => creator.change({ [keywords]: typed })}
            />
          </View>
          <IconButton
            icon="ph:dice-five"
            label={t('Random keywords')}
            color={colour.primary}
            onPress={() => creator.randomizeKeywords(step)}
            style={styles.dice}
          />
        </View>
        <PromptPart creator={creator} step={step} />
        {isMissing && !isBusy ? <Hint tone="warning">{t(texts.missing)}</Hint> : null}
        {data[text] ? (
          <Text as="note" aria-live="off">
            {data[text]}
          </Text>
        ) : null}
      </View>
    </Panel>
  );
}

function PromptPart({ creator, step }: Omit<Props, 'onClose'>) {
  const { t } = useTranslation();
  const state = useStore(creator.state);
  const [isShown, setShown] = useState(false);
  if (!isShown) {
    return (
      <Unfold isOpen={false} onPress={() => setShown(true)}>
        {t('Show advanced settings')}
      </Unfold>
    );
  }
  return (
    <View style={styles.prompt}>
      <Field
        multiline
        label={t('Prompt')}
        value={state.templates[step]}
        onChangeText={(typed) => creator.changeTemplate(step, typed)}
      />
      <Text as="small">{`${t('Prompt preview:')}\n${formatPrompt(state, step)}`}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  parts: { gap: space.l },
  row: { flexDirection: 'row', gap: space.s },
  field: { flex: 1 },
  // Beside the field, below its label.
  dice: { marginTop: 28, backgroundColor: colour.tint },
  prompt: { gap: space.s },
});
