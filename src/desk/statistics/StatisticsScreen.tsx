import type { ReactElement } from 'react';
import { Button, Screen } from '../../kit/index.ts';
import type { DeskSectionProps } from '../deskSection.ts';

export default function StatisticsScreen({ onBack }: DeskSectionProps): ReactElement {
  return (
    <Screen title="Statistics" footer={<Button onPress={onBack}>Back</Button>}>
      {null}
    </Screen>
  );
}
