import type { ReactElement } from 'react';
import { Button, Screen } from '../../kit/index.ts';
import type { DeskSectionProps } from '../deskSection.ts';

export default function SettingsScreen({ onBack }: DeskSectionProps): ReactElement {
  return (
    <Screen title="Settings" footer={<Button onPress={onBack}>Back</Button>}>
      {null}
    </Screen>
  );
}
