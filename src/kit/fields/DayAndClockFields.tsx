/**
 * A day and a clock time, typed as they are written in Britain. A browser's own fields follow the
 * language that it is shown in: the second of December would read as the twelfth of February.
 */
import { parseDate, parseTime } from '@internationalized/date';
import type { ReactElement } from 'react';
import { DateField, DateInput, DateSegment } from 'react-aria-components/DateField';
import { FieldError } from 'react-aria-components/FieldError';
import { I18nProvider } from 'react-aria-components/I18nProvider';
import { Label } from 'react-aria-components/Label';
import { TimeField } from 'react-aria-components/TimeField';
import './fields.css';

export type DayFieldProps = {
  label: string;
  /** Such as "2026-11-02"; empty while it isn't whole. */
  value: string;
  onChange: (value: string) => void;
  /** Shown below the field, which it marks as wrong. */
  errorMessage: string | null;
  isReadOnly: boolean;
};

export function DayField({ label, value, onChange, ...field }: DayFieldProps): ReactElement {
  return (
    <I18nProvider locale="en-GB">
      <DateField
        {...given(field)}
        value={readOrNull(parseDate, value)}
        onChange={(day) => onChange(day?.toString() ?? '')}
      >
        <Parts label={label} errorMessage={field.errorMessage} />
      </DateField>
    </I18nProvider>
  );
}

/** Its value is such as "18:30", and may have seconds. */
export function ClockField({ label, value, onChange, ...field }: DayFieldProps): ReactElement {
  return (
    <I18nProvider locale="en-GB">
      <TimeField
        {...given(field)}
        hourCycle={24}
        value={readOrNull(parseTime, value)}
        onChange={(time) => onChange(time?.toString() ?? '')}
      >
        <Parts label={label} errorMessage={field.errorMessage} />
      </TimeField>
    </I18nProvider>
  );
}

type Shared = Pick<DayFieldProps, 'errorMessage' | 'isReadOnly'>;

function given({ errorMessage, isReadOnly }: Shared) {
  return {
    className: 'field',
    isRequired: true,
    isInvalid: errorMessage !== null,
    isReadOnly,
    shouldForceLeadingZeros: true,
    validationBehavior: 'aria',
  } as const;
}

function Parts({ label, errorMessage }: Pick<DayFieldProps, 'label' | 'errorMessage'>) {
  return (
    <>
      <Label className="field__label">{label}</Label>
      <DateInput className="input segments">
        {(segment) => <DateSegment segment={segment} className="segment" />}
      </DateInput>
      <FieldError className="field__error">{errorMessage}</FieldError>
    </>
  );
}

function readOrNull<Value>(read: (text: string) => Value, text: string): Value | null {
  try {
    return read(text);
  } catch {
    return null;
  }
}
