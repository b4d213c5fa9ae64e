/*
 * Lists models compiled for a neural processor and opens the download link of the one that is
 * pressed. The lists come from one search that starts when the screen is mounted; its result
 * replaces the two empty lists of the first render. If the search fails, the error is reported and
 * the lists stay empty. Both lists are drawn by the same component, and a button below them
 * exports the logs.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import { EXECUTORCH_APP } from '../../models/apps/VEYRA_APPS.ts';
import type { ExecutorchModelEntry } from '../../models/executorchModels.ts';
import { type ExecutorchModels, exportLogs, findExecutorchModels } from '../../services/advanced/executorch.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { getFilenameWithExtFromPath } from '../../services/utils/paths.ts';
import { NoPhoneProcessorHint } from './NoPhoneProcessorHint.tsx';

/** Models that were compiled for a phone's neural processor. */
export default function ExecutorchAppScreen({ navigation }: ScreenProps<'ExecutorchAppScreen'>) {
  // Starts with empty lists and not with undefined, so the length check and the loops below work
  // before the search has ended.
  const [models, setModels] = useState<ExecutorchModels>({ recommended: [], community: [] });
  // The empty dependency list makes this run once per mount. The braces matter: without them the
  // effect would return the promise, and React expects a cleanup function or nothing. tellError as
  // second argument of then handles a failed search.
  useEffect(() => {
    findExecutorchModels().then(setModels, tellError);
  }, []);
  // Only an empty recommended list is explained, with a text on supported devices and a further
  // hint. An empty community list leaves just its heading.
  return (
    <Screen picture={EXECUTORCH_APP.thumbnail} focus="80%" cover={0.7}>
      <Header
        title={t('ExecuTorch (Experimental)')}
        text={t('Enables loading PTE files in Veyra')}
        onBack={navigation.goBack}
      />
      <Body>
        <Hint>
          {t(
            "Executorch models are powered by Qualcomm AI Stack and optimised to run on the NPU. It takes full advantage of the NPU by re-compiling kernels to better take advantage of Qualcomm's NPU architecture.",
          )}
        </Hint>
        <Section title={t('Recommended Models')}>
          <Models models={models.recommended} />
          {models.recommended.length ? null : (
            <>
              <Hint>
                {t(
                  'No recommended models found for your device. Executorch models can only be run on Qualcomm Snapdragon Gen 3 and Elite devices with NPU support.',
                )}
              </Hint>
              <NoPhoneProcessorHint />
            </>
          )}
        </Section>
        <Section title={t('Community Models')}>
          <Models models={models.community} />
        </Section>
        <View style={{ gap: 10 }}>
          <Button soft icon="ph:export" onPress={exportLogs}>
            {t('Export Executorch Logs')}
          </Button>
          <Hint>{t("Export logs for Executorch models. Send this to Veyra's developer to report issues.")}</Hint>
        </View>
      </Body>
    </Screen>
  );
}

/**
 * Returns a bare array, so an empty list draws nothing and the cards become direct children of the
 * section around them.
 */
function Models({ models }: { models: readonly ExecutorchModelEntry[] }) {
  // The link is the key because it contains both model and chip. The size wouldn't do: entries of
  // one model for several chips have the same size.
  return models.map(({ download_link: link, size }) => (
    <Card
      key={link}
      lead={<AppIcon source={EXECUTORCH_APP.icon} size={44} />}
      title={getFilenameWithExtFromPath(link)}
      detail={t('{{size}} - powered by Qualcomm AI Stack', { size: formatBytes(size) })}
      onPress={() => void openAddress(link)}
    />
  ));
}
