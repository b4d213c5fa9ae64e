/*
 * Lets the user choose, add and edit the default image model. `DefaultImageModel` holds the chosen
 * model and the progress of an import, and this component adds only which window is open. The
 * sheet of existing models is opened by `ChoiceSection`, while the chooser and the editor hang on
 * `open`, so those two can't be visible together. A new model starts in the chooser, which leads
 * either to the file picker or to an empty `WebUiEditor`.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Dialog } from '../../../design/Dialog.tsx';
import { space, tileColours } from '../../../design/theme.ts';
import { modelPicture } from '../../components/images/modelPicture.ts';
import { SDModelSelectionBottomSheet } from '../../components/images/SDModelSelectionBottomSheet.tsx';
import { BusyPopup } from '../../components/overlays/BusyPopup.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { DefaultImageModel } from '../../services/imagegen/DefaultImageModel.ts';
import { shownAddress } from '../../services/utils/paths.ts';
import { ChoiceCard } from './ChoiceCard.tsx';
import { ChoiceSection } from './ChoiceSection.tsx';
import { WebUiEditor } from './WebUiEditor.tsx';

/** Lets the dialog fade out before the file picker opens. */
const PICKER_DELAY_MS = 500;
const SIZE = 44;

/**
 * An object means the editor, with a model to change or `'new'` for an empty one. Since `typeof
 * null` is also `'object'`, the editor's `model` below is read with `?.` and falls back to null,
 * which covers the closed state.
 */
type Open = { editor: SDModel | 'new' } | 'chooser' | null;

/** The image model for characters without their own. */
export function ImagesSection() {
  // The initializer function runs once, so the same instance and its store last as long as the
  // component.
  const [images] = useState(() => new DefaultImageModel());
  const { chosen, importing } = useStore(images.state);
  const [open, setOpen] = useState<Open>(null);
  const close = () => setOpen(null);
  // Loads again whenever the screen gains focus. `useCallback` keeps the effect from running on
  // every render, and `void` drops the promise, because a focus effect may return only a cleanup
  // function or nothing.
  useFocusEffect(useCallback(() => void images.load(), [images]));
  // The order matters: the dialog starts to close first, then `canImport` may stop the import, and
  // only then does the delay begin.
  const pick = async () => {
    close();
    if (await images.canImport()) setTimeout(() => void images.pickLocalSDModel(), PICKER_DELAY_MS);
  };

  return (
    <ChoiceSection
      title={t('Image Generation')}
      add={{
        title: t('Add Custom Model'),
        detail: t('Add/edit your own image generation models'),
        onPress: () => setOpen('chooser'),
      }}
      inUse={{
        picture: chosen ? (
          <AppIcon source={modelPicture(chosen).source} size={SIZE} />
        ) : (
          <AppIcon icon="ph:eye-slash-fill" colour={tileColours.grey} size={SIZE} />
        ),
        title: chosen ? chosen.name : t('No Image Generation'),
        detail: chosen
          ? shownAddress(chosen.apiEndpoint) || t('Local image generation model')
          : t('Do not enable image generation'),
      }}
      sheet={(sheet) => {
        // Null stands for no image generation. The sheet closes at once, without waiting for the
        // selection to finish.
        const select = (model: SDModel | null) => {
          sheet.onClose();
          void images.selectSDModel(model);
        };
        return (
          <SDModelSelectionBottomSheet
            {...sheet}
            selectedModelId={chosen?.id}
            onSelectModel={select}
            onSelectNone={() => select(null)}
            onEdit={(editor) => {
              // The sheet's visibility belongs to `ChoiceSection`, so setting `open` alone would
              // leave the sheet up along with the editor.
              sheet.onClose();
              setOpen({ editor });
            }}
          />
        );
      }}
    >
      <Dialog
        icon="ph:image"
        title={t('Choose an image generation model')}
        visible={open === 'chooser'}
        onClose={close}
      >
        <View style={styles.list}>
          <ChoiceCard
            picture={<AppIcon icon="ph:folder-open-fill" size={SIZE} />}
            title={t('Pick a Local Model')}
            lines={[t('Safetensors or QNN.zip'), t('On a computer: a zip of ONNX files')]}
            onPress={() => void pick()}
          />
          <ChoiceCard
            picture={<AppIcon source="engines/webui.webp" size={SIZE} />}
            title={t('SD Web UI')}
            lines={[t("Connect to a Stable Diffusion web UI's API")]}
            onPress={() => setOpen({ editor: 'new' })}
          />
        </View>
      </Dialog>
      <WebUiEditor images={images} model={typeof open === 'object' ? (open?.editor ?? null) : null} onClose={close} />
      <BusyPopup visible={importing !== null}>{importing ?? ''}</BusyPopup>
    </ChoiceSection>
  );
}

const styles = StyleSheet.create({ list: { gap: space.s } });
