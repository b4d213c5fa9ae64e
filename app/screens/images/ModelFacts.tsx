/*
 * Presents the selected image model and offers the actions that fit its state: switching,
 * downloading, importing or deleting. The decisions rest on the model's size, its downloaded flag,
 * its isForPhones flag and its status text. The work itself is done by the shared studio and its
 * model list, and this code only starts it. Files covers the download state, and Description folds
 * long texts.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { ShowMoreButton } from '../../components/controls/ShowMoreButton.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Tag } from '../../components/layout/Tag.tsx';
import { Licences } from '../../components/text/Licences.tsx';
import { t } from '../../i18n/translation.ts';
import { SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { ONLY_FOR_PHONES } from '../../services/imagegen/ImageModels.ts';
import { licencesOfModel } from '../../services/imagegen/modelSources.ts';
import { studio } from '../../services/imagegen/studio/PictureStudio.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { truncate } from '../../services/utils/text.ts';

/**
 * Shown for models of the MediaPipe type only. The English text is also what gets passed to t, so
 * a changed wording needs its translations changed too.
 */
const MEDIAPIPE =
  'This model uses Google\'s MediaPipe for generation. Although the image generation itself runs on your phone, Google collects unspecified "telemetry" during generation, this may include prompts and/or settings used for generating the image.';

interface Props {
  /**
   * Its name is shown as it is, while description and tags are translated.
   */
  model: SDModel;
  /** Opens the list of models. */
  onSwitch: () => void;
}

/** Details of the selected model, below its picture. */
export function ModelFacts({ model, onSwitch }: Props) {
  // A size of 0 hides the size as well as the delete and download buttons. With a positive size, a
  // downloaded model can be deleted, and one that is not downloaded can be fetched unless it is
  // meant for phones.
  const { downloaded, isForPhones, size, creator, originalUrl } = model;
  // The first element is an empty area that leaves the picture behind it visible and opens the
  // model list when pressed.
  return (
    <View style={styles.parts}>
      <Press aria-label={t('Select Model')} onPress={onSwitch} style={styles.picture} />
      <View style={styles.head}>
        <Text as="title" role="heading" aria-level={2} style={[onPicture, styles.name]}>
          {model.name}
        </Text>
        {size > 0 && downloaded ? (
          <IconButton
            icon="ph:trash"
            label={t('Delete Model')}
            hasBackground
            onPress={() => void studio.deleteModel(model)}
          />
        ) : null}
        <IconButton icon="ph:swap" label={t('Switch')} color={colour.primary} hasBackground onPress={onSwitch} />
      </View>
      <Text as="note">
        {`${t('Created by')} `}
        {originalUrl ? (
          <Text as="note" role="link" onPress={() => void openAddress(originalUrl)} style={styles.link}>
            {creator}
          </Text>
        ) : (
          creator
        )}
        {size > 0 ? ` • ${formatBytes(size)}` : ''}
      </Text>
      <View style={styles.tags}>
        {model.tags.map((tag) => (
          <Tag key={tag}>{t(tag)}</Tag>
        ))}
      </View>
      <Description>{t(model.description)}</Description>
      {size > 0 && !downloaded && !isForPhones ? (
        <View style={styles.download}>
          <Button icon="ph:download-simple" onPress={() => void studio.models.downloadModel(model)}>
            {t('Download')}
          </Button>
        </View>
      ) : null}
      <Files model={model} />
      {model.type === SDBaseType.SD_MEDIAPIPE ? <Hint tone="warning">{t(MEDIAPIPE)}</Hint> : null}
    </View>
  );
}

/** Download state of the model, with the buttons for it. */
function Files({ model }: Pick<Props, 'model'>) {
  // A status text takes precedence over the downloaded flag, so while there is one, neither
  // licences nor the import button appear.
  if (model.modelStatus) {
    return (
      <Text as="note" aria-live="polite" style={styles.status}>
        {model.modelStatus}
      </Text>
    );
  }
  // A model that is already there needs no licences or import offer.
  if (model.downloaded) return null;
  // Models for phones get a warning in place of the licences, but can still be imported from a
  // file. The import control never unfolds anything, hence the fixed isOpen.
  return (
    <>
      {model.isForPhones ? <Hint tone="warning">{t(ONLY_FOR_PHONES)}</Hint> : <Licences of={licencesOfModel(model)} />}
      <ShowMoreButton isOpen={false} onPress={() => void studio.models.importExternalZip(model)}>
        {t('Already downloaded the model from elsewhere? Click here to import it.')}
      </ShowMoreButton>
    </>
  );
}

/**
 * Serves both as the limit for folding and as the length passed to truncate.
 */
const SHORT = 100;

function Description({ children }: { children: string }) {
  // Has to stay above the early return, since hooks must run in the same order on each render.
  const [isWhole, setWhole] = useState(false);
  // Measured on the translated text, so the same model may fold in one language and not in
  // another. Exactly 100 characters are still shown whole; 101 get the button.
  if (children.length <= SHORT) return <Text as="note">{children}</Text>;
  // The toggle is nested in the text, so it follows the last word and does not take a line of its
  // own.
  return (
    <Text as="note">
      {`${isWhole ? children : truncate(children, SHORT)} `}
      <Text as="note" role="button" aria-expanded={isWhole} onPress={() => setWhole(!isWhole)} style={styles.link}>
        {t(isWhole ? 'Show less' : 'Show more')}
      </Text>
    </Text>
  );
}

/**
 * The name takes the free width of its row, which pushes the icon buttons to the end.
 */
const styles = StyleSheet.create({
  parts: { gap: space.s },
  // Empty space for the picture in the background.
  picture: { height: 150 },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  name: { flex: 1 },
  link: { color: colour.link },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  download: { marginVertical: space.s },
  status: { color: colour.primary },
});
