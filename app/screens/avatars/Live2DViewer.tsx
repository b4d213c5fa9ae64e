/*
 * Shows a model in a panel, with buttons to move and resize it and a list of its expressions.
 * Tables describe the buttons, and each press sends a relative change to the library, which owns
 * the model. The new position and the linked emotions come back through the model prop. Drawing is
 * left to CubismView, and its failure is the only thing remembered here.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { CubismView } from '../../components/avatars/CubismView.tsx';
import { MODEL_ICON } from '../../components/avatars/Live2DModelCard.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { LIVE2D_APP_DATA_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { Live2DModel } from '../../services/avatars/Live2DModel.ts';
import type { Live2DModels } from '../../services/avatars/Live2DModels.ts';
import { ownValue } from '../../services/utils/values.ts';
import { ExpressionRow } from './ExpressionRow.tsx';

interface Props {
  model: Live2DModel;
  library: Live2DModels;
}

/**
 * Change of scale for one press. The two size buttons differ only in its sign.
 */
const SCALE_STEP = 0.1;
/**
 * Change of position for one press, along x or y. Up is the positive direction of y, so Up sends
 * 0.05 and Down -0.05.
 */
const STEP = 0.05;

/**
 * The type of "by" is taken from Live2DModels.place, so a change to the parameter of that method
 * shows up in the tables as a type error. Only the arrows need "at", the style that puts a button
 * in its place.
 */
type Placing = { icon: IconName; label: string; by: Parameters<Live2DModels['place']>[0]; at?: object };

const SIZES: Placing[] = [
  { icon: 'ph:magnifying-glass-plus', label: 'Larger', by: { scale: SCALE_STEP } },
  { icon: 'ph:magnifying-glass-minus', label: 'Smaller', by: { scale: -SCALE_STEP } },
];
/** Arranged like a gamepad. */
const ARROWS: Placing[] = [
  { icon: 'ph:arrow-up', label: 'Up', by: { y: STEP }, at: { left: 40, top: 0 } },
  { icon: 'ph:arrow-left', label: 'Left', by: { x: -STEP }, at: { left: 0, top: 40 } },
  { icon: 'ph:arrow-right', label: 'Right', by: { x: STEP }, at: { left: 80, top: 40 } },
  { icon: 'ph:arrow-down', label: 'Down', by: { y: -STEP }, at: { left: 40, top: 80 } },
];

/** Edits the position of a model in chats, and the emotions for its expressions. */
export function Live2DViewer({ model, library }: Props) {
  // Makes the buttons of both groups. The icon is the key, so it must not occur twice in one list.
  // Labels are translated here, at each render, and not once when the tables are created.
  const buttons = (placings: Placing[]) =>
    placings.map(({ icon, label, by, at }) => (
      <IconButton key={icon} hasBackground icon={icon} label={t(label)} style={at} onPress={() => library.place(by)} />
    ));
  // Each arrow gets styles.arrow in addition to its own offsets. Without the absolute position,
  // left and top would only shift the buttons from their places in the normal flow, and the
  // gamepad would fall apart.
  return (
    <Panel title={t('View Live2D Model')} onClose={() => library.closeViewer()}>
      <View style={styles.preview}>
        <Figure model={model} />
        <View style={styles.arrows}>
          {buttons(ARROWS.map((arrow) => ({ ...arrow, at: [styles.arrow, arrow.at] })))}
        </View>
        <View style={styles.sizes}>{buttons(SIZES)}</View>
      </View>
      <View style={styles.expressions}>
        <Section title={t('Expressions')}>
          <Hint>
            {t(
              'Map Live2D expressions to Veyra sentiments. The corresponding Live2D expression will be triggered when the sentiment is detected during chats.',
            )}
          </Hint>
          {model.expressions.length ? (
            <View style={styles.heads}>
              <Text as="small">{t('Live2d')}</Text>
              <Text as="small">{t('Veyra')}</Text>
            </View>
          ) : (
            <Text as="note">{t('This live2d model has no expressions.')}</Text>
          )}
          {model.expressions.map(({ name }) => (
            <ExpressionRow key={name} name={name} labels={ownValue(model.sentimentsMap, name)} library={library} />
          ))}
        </Section>
      </View>
    </Panel>
  );
}

/** The model, or an icon and the reason if it can't be drawn. */
function Figure({ model }: { model: Live2DModel }) {
  // Set when the view reports an error and not cleared afterwards, so the icon stays until this
  // component is unmounted.
  const [problem, setProblem] = useState<string>();
  if (problem) {
    return (
      <View style={styles.still}>
        <AppIcon source={MODEL_ICON} size={120} />
        <Text as="note" style={styles.reason}>
          {t(problem)}
        </Text>
      </View>
    );
  }
  // Scale and translation are plain props, so a press on an arrow reaches the drawing without a
  // new view being mounted.
  return (
    <CubismView
      modelPath={LIVE2D_APP_DATA_PATH}
      modelDirectoryName={model.name}
      backgroundImagePath=""
      modelScale={model.scale}
      modelTranslateX={model.x}
      modelTranslateY={model.y}
      onLoad={() => console.log(`Live2D model ${model.name} loaded`)}
      onError={({ nativeEvent: { message } }) => {
        // The log gets the message as it came, while the screen shows it through t.
        console.warn(`Live2D model ${model.name} can't be drawn:`, message);
        setProblem(message);
      }}
      style={StyleSheet.absoluteFill}
    />
  );
}

/**
 * The arrows box measures 124 each way: Right starts at 80 from the left and Down at 80 from the
 * top, which leaves 44 for a button. Larger buttons need new offsets and a larger box.
 */
const styles = StyleSheet.create({
  preview: {
    alignSelf: 'center',
    width: '93%',
    aspectRatio: 3 / 4,
    borderRadius: radius.l,
    backgroundColor: colour.secondaryBg,
    overflow: 'hidden',
  },
  arrows: { position: 'absolute', left: space.s, bottom: space.s, width: 124, height: 124 },
  arrow: { position: 'absolute' },
  sizes: { position: 'absolute', right: space.s, bottom: space.s, gap: space.s },
  still: { flex: 1, alignItems: 'center', paddingTop: 70, paddingHorizontal: space.xl, gap: space.xl },
  reason: { textAlign: 'center' },
  expressions: { paddingTop: space.xl },
  heads: { flexDirection: 'row', justifyContent: 'space-between' },
});
