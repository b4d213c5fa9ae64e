import type { StackNavigationProp } from '@react-navigation/stack';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';
import { findRemedy } from '../../services/chat/turns/engineFailures.ts';
import { ComposerCover } from '../controls/Composer.tsx';
import type { Routes } from '../navigation/routes.ts';
import { useLoading } from './useLoading.ts';

interface Props {
  store: StoreApi<ChatState>;
  navigation: Pick<StackNavigationProp<Routes>, 'navigate'>;
}

/** Covers the message field until the model is ready. After an error it leads to the screen where that can be solved. */
export function LoadingCover({ store, navigation }: Props) {
  const { share, words, detail, hasFailed } = useLoading(store);
  const remedy = useStore(store, ({ engineError }) => findRemedy(engineError));
  if (!hasFailed) {
    return (
      <ComposerCover share={share} detail={detail}>
        {words}
      </ComposerCover>
    );
  }
  const openRemedy = () => {
    // This mini-app brings the embedding model, which documents need too.
    if (remedy === 'mini-app') navigation.navigate('BrowseAppsScreen', { showApp: 'LongTermMemoryScreen' });
    else if (remedy === 'login') navigation.navigate('VeyraCloudScreen');
    else navigation.navigate(remedy === 'context length' ? 'AdvancedSettingsScreen' : 'InferenceSettingsScreen');
  };
  return (
    <ComposerCover icon="ph:warning-circle" onPress={openRemedy}>
      {words}
    </ComposerCover>
  );
}
