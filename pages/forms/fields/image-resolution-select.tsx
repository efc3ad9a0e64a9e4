/*
 * A select for the image tier that holds the choice itself and tells its parent of each change
 * through onChange.
 */
import { useState } from 'react';
import { Select } from '../../ui/index.ts';

type ImageResolutionSelectProps = {
  label?: string;
  name: string;
  imageModel: string;
  defaultValue?: string;
  onChange?: (resolution: string) => void;
};

/** Keeps its own choice, which starts afresh with another field or model. */
export function ImageResolutionSelect(props: ImageResolutionSelectProps) {
  return <ResolutionSelect key={`${props.name} ${props.imageModel}`} {...props} />;
}

function ResolutionSelect({ label = '分辨率', name, defaultValue = '4K', onChange }: ImageResolutionSelectProps) {
  // Read at mount only: a new defaultValue under the same name and model changes nothing here, so
  // the parent can feed back what it was told.
  const [resolution, setResolution] = useState(defaultValue);
  return (
    <Select
      label={label}
      name={name}
      value={resolution}
      options={['1K', '2K', '4K']}
      onChange={(chosen) => {
        setResolution(chosen);
        onChange?.(chosen);
      }}
    />
  );
}
